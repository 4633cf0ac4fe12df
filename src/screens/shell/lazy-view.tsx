import { Center, Loader } from '@mantine/core';
import { type ComponentType, useEffect, useState } from 'react';
import { ErrorBoundary } from '../../widgets/shell/error-boundary';
import type { PageProps } from '../../widgets/shell/navigator';

/** Fetches the code of a page when it is first opened: `async () => (await import('../orders/…')).OrderManagementScreen`. */
export type LoadView = () => Promise<ComponentType<PageProps>>;

interface Loaded {
  View?: ComponentType<PageProps>;
  error?: unknown;
}

const noArguments = {};

export function LazyView({ load, args = noArguments }: { load: LoadView } & Partial<PageProps>) {
  const [attempt, setAttempt] = useState(0);
  return (
    <ErrorBoundary onRetry={() => setAttempt(attempt + 1)}>
      <View key={attempt} load={load} args={args} />
    </ErrorBoundary>
  );
}

/** React's own way to wait for code holds a page back for a moment once it has shown that it waits. */
function View({ load, args }: { load: LoadView } & PageProps) {
  const [{ View, error }, setLoaded] = useState<Loaded>({});
  useEffect(() => {
    load().then(
      (View) => setLoaded({ View }),
      (error: unknown) => setLoaded({ error }),
    );
  }, [load]);
  if (error) throw error;
  if (View) return <View args={args} />;
  return (
    <Center h="100%">
      <Loader />
    </Center>
  );
}
