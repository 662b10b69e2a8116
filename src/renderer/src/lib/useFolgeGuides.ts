import { useEffect, useState } from 'react';

/**
 * How many guides the library of Folge, another program for guides, holds on this computer: 0 when it is
 * not there, undefined until that is known. Looked up each time a page is opened.
 */
export function useFolgeGuides(): number | undefined {
  const [count, setCount] = useState<number>();
  useEffect(() => {
    api.transfer.findFolge().then(
      (library) => setCount(library?.candidates.length ?? 0),
      () => setCount(0),
    );
  }, []);
  return count;
}
