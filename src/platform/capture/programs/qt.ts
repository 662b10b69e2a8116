import { base, type Toolkit } from './base';
import { placementOf } from './placement';

export const qt: Toolkit = {
  ...base,
  // Its units can be of any size, such as 1.25 pixels.
  placementOf: (told, window) => placementOf(told, window, true),
};
