import dayjs from 'dayjs';
import { useEffect, useState } from 'react';

/** Hours and minutes, right to the second. */
export function TimeDisplay({ className }: { className?: string }) {
  const [time, setTime] = useState(currentTime);
  useEffect(() => {
    const timer = setInterval(() => setTime(currentTime()), 1000);
    return () => clearInterval(timer);
  }, []);
  return <time className={className}>{time}</time>;
}

const currentTime = (): string => dayjs().format('HH:mm');
