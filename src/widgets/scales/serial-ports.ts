import { useEffect, useState } from 'react';
import { platform } from '../../platform';
import type { DropdownChoice } from '../kit/dropdown';

/** The serial lines of this machine, as something to choose from; `Dropdown` adds the chosen one where it is missing. */
export function useSerialPorts(): readonly DropdownChoice<string>[] {
  const [ports, setPorts] = useState<readonly string[]>([]);
  useEffect(() => void platform.serial.list().then(setPorts, () => undefined), []);
  return ports.map((port) => ({ value: port, label: port }));
}

export const baudRates: readonly DropdownChoice<string>[] = ['2400', '4800', '9600', '19200', '38400', '57600', '115200'].map((rate) => ({ value: rate, label: rate }));
