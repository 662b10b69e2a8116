import { centerOf, intersect } from '../../rects';
import { ask } from '../bus';
import { placementOf } from '../placement';
import { controlTypeOf, FIELD_TYPES, ROLE } from '../roles';
import { nameOf, parentOf, roleOf, SPACE } from '../tree';
import { base, type Toolkit } from './base';

export const qt: Toolkit = {
  ...base,
  sharesEntries: true,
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
  /**
   * Plain text editors place every paragraph on the first line, and one-line fields their text in the corner, as if there
   * were no frame around it.
   */
  async placeOfText(ref, { start, end }, told, control) {
    const { x, y } = centerOf(told);
    const there = await ask<number>(ref, 'Text.GetOffsetAtPoint', 'iiu', x, y, SPACE.screen).catch(() => -1);
    if (there < start || there > end) return null;
    const isInCorner = told.y === control.y && control.height < 2 * told.height;
    if (!isInCorner || controlTypeOf(await roleOf(ref)) !== 'Edit') return told;
    const frame = Math.ceil((control.height - told.height) / 2);
    return intersect({ ...told, width: told.width + frame, height: control.height }, control) ?? told;
  },
};
