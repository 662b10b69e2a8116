import { childCountOf, childrenOf } from '../tree';
import { base, type Toolkit } from './base';

const MOST_LAYERS = 50;

export const gtk3: Toolkit = {
  ...base,
  /** Popovers stand beside the content of their window. */
  async layersIn(window) {
    return (await childCountOf(window)) <= MOST_LAYERS ? (await childrenOf(window)).slice(1).reverse() : [];
  },
};
