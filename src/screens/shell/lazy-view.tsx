import { type ComponentType, useEffect, useState } from 'react';
import { useStage } from '../../widgets/kit/use-stage';
import { Wheel } from '../../widgets/kit/wheel';
import { ErrorBoundary } from '../../widgets/shell/layers/error-boundary';
import type { PageProps } from '../../widgets/shell/layers/navigator';

/** Fetches the code of a page when it is first opened: `async () => (await import('../orders/…')).OrderManagementScreen`. */
export type LoadView = () => Promise<ComponentType<PageProps>>;

interface Loaded {
  View?: ComponentType<PageProps>;
  error?: unknown;
}

const noArguments = {};

/** What has been fetched is drawn at once the next time. */
const fetched = new Map<LoadView, ComponentType<PageProps>>();

export async function fetchView(load: LoadView): Promise<ComponentType<PageProps>> {
  const View = await load();
  fetched.set(load, View);
  return View;
}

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
  const [{ View, error }, setLoaded] = useState<Loaded>({ View: fetched.get(load) });
  useEffect(() => {
    if (View) return;
    fetchView(load).then(
      (View) => setLoaded({ View }),
      (error: unknown) => setLoaded({ error }),
    );
  }, [load, View]);
  // The old page goes in one frame, and the new one comes in the next.
  const stage = useStage(1);
  if (error) throw error;
  if (View) return stage > 0 && <View args={args} />;
  return (
    <div style={{ display: 'grid', placeContent: 'center', height: '100%', color: 'var(--primary)' }}>
      <Wheel size={40} />
    </div>
  );
}
