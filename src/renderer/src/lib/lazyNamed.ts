import { type ComponentProps, type ComponentType, createElement, useEffect, useState } from 'react';

/**
 * A component whose code is loaded when it is first shown; until then it renders nothing. Unlike `React.lazy` it
 * does not suspend: React would hold it back for 300 ms.
 */
// biome-ignore lint/suspicious/noExplicitAny: React's own bound for a component of any props
export function lazyNamed<K extends string, M extends Record<K, ComponentType<any>>>(
  load: () => Promise<M>,
  name: K,
) {
  let loaded: M | null = null;
  return function Lazy(props: ComponentProps<M[K]>) {
    const [module, setModule] = useState(loaded);
    useEffect(() => {
      if (module) return;
      load().then(
        (arrived) => {
          loaded = arrived;
          setModule(arrived);
        },
        // Thrown while rendering, so that the error boundary gets it.
        (error) =>
          setModule(() => {
            throw error;
          }),
      );
    }, [module]);
    return module && createElement(module[name], props);
  };
}
