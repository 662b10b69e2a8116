import type { NativeTheme } from './types';
import { allContents, onContents } from './window/contentsList';
import type { PageContents } from './window/pageContents';

let source: NativeTheme['themeSource'] = 'system';

const apply = (contents: PageContents) => contents.setColorScheme(source === 'system' ? null : source);

onContents(apply);

export const nativeTheme: NativeTheme = {
  get themeSource() {
    return source;
  },
  set themeSource(next) {
    source = next;
    for (const contents of allContents()) apply(contents);
  },
};
