import { type ComponentType, useEffect, useState } from 'react';

/** A component whose code is loaded on demand. */
export interface ScreenSource<Props extends object = object> {
  /** the component, when its code has arrived */
  loaded(): ComponentType<Props> | undefined;
  load(): Promise<ComponentType<Props>>;
}

interface LazyScreenProps<Props extends object> {
  source: ScreenSource<Props>;
  props: Props;
}

type Outcome = 'loading' | 'loaded' | { failure: unknown };

/** Shows nothing while the code arrives; a failure goes to the error boundary around it. */
export function LazyScreen<Props extends object>({ source, props }: LazyScreenProps<Props>) {
  const [outcome, setOutcome] = useState<Outcome>(() => (source.loaded() ? 'loaded' : 'loading'));

  useEffect(() => {
    if (outcome !== 'loading') return;
    let gone = false;
    const settle = (next: Outcome) => {
      if (!gone) setOutcome(next);
    };
    source.load().then(
      () => settle('loaded'),
      (failure: unknown) => settle({ failure }),
    );
    return () => {
      gone = true;
    };
  }, [outcome, source]);

  if (typeof outcome === 'object') throw outcome.failure;
  const Screen = source.loaded();
  return Screen ? <Screen {...props} /> : null;
}
