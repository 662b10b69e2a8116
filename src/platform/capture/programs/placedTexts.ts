import type { DesktopWindow } from '../screen/windows';
import type { PlacedText } from '../types';
import { Budget } from './budget';
import { askingOnce, type Ref } from './bus';
import { extentsOf } from './extents';
import { frameOf } from './frame';
import { toScreen } from './placement';
import { CELL_ROLES, rolesOf } from './roles';
import { textRolesIn, textsOf } from './shownWords';
import { toolkitOf } from './toolkit';
import { roleOf } from './tree';
import { visibleControls } from './visibleControls';
import { wholeExtentsOf } from './wholeExtents';

/** The share of the time that the walk may take. */
const FOR_SEARCH = 0.6;

/**
 * The texts that the window shows, and its controls of this type, in reading order. None when the time is too short for all:
 * a part of them would not tell what belongs together.
 */
export const placedTextsIn = (window: DesktopWindow, controlType: string, timeoutMs: number) =>
  askingOnce(async (): Promise<PlacedText[]> => {
    const budget = new Budget(timeoutMs);
    const frame = await frameOf(window);
    if (!frame) return [];
    const wanted = rolesOf(controlType);
    const { hasPages, hasTextParts } = await toolkitOf(frame.ref);
    const ofCells = hasPages && hasTextParts ? [] : CELL_ROLES;
    const roles = [...(await textRolesIn(frame.ref)), ...ofCells, ...wanted];
    const parts = await visibleControls(frame.ref, { roles, timeoutMs: timeoutMs * FOR_SEARCH });
    const isCut = budget.left < timeoutMs * (1 - FOR_SEARCH);
    const read = async (control: Ref): Promise<PlacedText[]> => {
      const texts = await textsOf({ control, bounds: await extentsOf(control) });
      if (!wanted.includes(await roleOf(control))) return texts;
      return [{ text: texts.map(({ text }) => text).join(' '), bounds: await wholeExtentsOf(control) }];
    };
    const texts = isCut ? [] : await budget.map(parts, read);
    if (budget.left === 0) return [];
    return texts.flat().map(({ text, bounds }) => ({ text, bounds: toScreen(frame.placement, bounds) }));
  });
