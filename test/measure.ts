import { test } from 'vitest';

export interface Figure {
  value: number;
  limit: number;
  unit: 'ms' | 'kB';
}

declare module 'vitest' {
  interface TaskMeta {
    figure?: Figure;
  }
}

/** One line of `npm run bench`: what `take` answers, beside the limit. All the fixtures of tests can be used in it. */
export function measure(name: string, limit: `${number} ${Figure['unit']}`, take: () => Promise<number>): void {
  const [most, unit] = limit.split(' ') as [string, Figure['unit']];
  test(name, async ({ task }) => {
    task.meta.figure = { value: await take(), limit: Number(most), unit };
  });
}
