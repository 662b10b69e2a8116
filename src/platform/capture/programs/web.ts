import { base, type Toolkit } from './base';

/** What all browsers have in common. */
export const web: Toolkit = {
  ...base,
  hasPages: true,
  hasRows: true,
  canSearch: true,
  hitTest: 'settles',
  wordIn: (name) => name,
};
