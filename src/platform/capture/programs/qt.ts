import { base, type Toolkit } from './base';
import { placementOf } from './placement';
import { FIELD_TYPES, ROLE } from './roles';
import { nameOf, parentOf } from './tree';

export const qt: Toolkit = {
  ...base,
  // Its units can be of any size, such as 1.25 pixels.
  placementOf: (told, window) => placementOf(told, window, true),
  /** It names a field that has no caption after the group around it. */
  async wordIn(name, control, controlType) {
    if (controlType === 'ComboBox') return '';
    const isField = FIELD_TYPES.includes(controlType);
    return isField && name === (await nameOf(await parentOf(control))) ? '' : name;
  },
  // It does not say so of its spin boxes.
  takesText: (ref, role, states) => role === ROLE.spinButton || base.takesText(ref, role, states),
};
