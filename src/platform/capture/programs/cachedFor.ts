import type { Ref } from './bus';

/** Caches what was found out about each control for so many milliseconds. */
export function cachedFor<T>(ms: number, find: (ref: Ref) => Promise<T>): (ref: Ref) => Promise<T> {
  const answers = new Map<string, Promise<T>>();
  return (ref) => {
    if (answers.size === 0) setTimeout(() => answers.clear(), ms).unref();
    const key = ref.join(' ');
    const answer = answers.get(key) ?? find(ref);
    answers.set(key, answer);
    return answer;
  };
}
