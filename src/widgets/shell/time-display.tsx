/*
 * Formats the present time once a second and keeps only the text, so with hours and minutes the
 * display changes just when the minute does.
 */
import dayjs from 'dayjs';
import { useEffect, useState } from 'react';

/** Hours and minutes, right to the second. */
export function TimeDisplay({ className, format = 'HH:mm' }: { className?: string; format?: string }) {
  const [time, setTime] = useState(() => dayjs().format(format));
  useEffect(() => {
    const timer = setInterval(() => setTime(dayjs().format(format)), 1000);
    return () => clearInterval(timer);
  }, [format]);
  return (
    <time className={className} dir="ltr">
      {time}
    </time>
  );
}
