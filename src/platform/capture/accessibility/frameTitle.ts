import type { PhysicalRect } from '../../types';
import { covers } from '../rects';
import type { Ref } from './bus';
import { isInLine, TEXT_SHAPE } from './captionPlace';
import { extentsOf } from './extents';
import { tidy } from './names';
import { ownName } from './ownName';
import { BOX_ROLES, controlTypeOf, FIELD_ROLES, ROLE } from './roles';
import { ancestorsOf, descriptionOf, hidesParts, nameOf, roleOf, toolkitOf } from './tree';
import { visibleControls } from './visibleControls';

const FRAMES = ['CheckBox', 'Group'];
const SEARCH_MS = 500;
/** How far above a field its frame may be. */
const FRAME_ABOVE = 5;

/** The title of a frame that begins with this field and has no other line of fields. */
export async function frameTitle(ref: Ref): Promise<string> {
  for await (const above of ancestorsOf(ref, FRAME_ABOVE)) {
    const kind = controlTypeOf(await roleOf(above));
    if (kind === 'Window' || (await hidesParts(above))) return '';
    const title = FRAMES.includes(kind) ? await ownName(above) : '';
    if (title) return (await isFirstIn(above, title, ref)) ? title : '';
  }
  return '';
}

async function isFirstIn(frame: Ref, title: string, ref: Ref): Promise<boolean> {
  const isDropDown = ({ width, height }: PhysicalRect) => width > TEXT_SHAPE * height;
  const [own, role] = await Promise.all([extentsOf(ref), roleOf(ref)]);
  const isAbove = ({ y, height }: PhysicalRect) => y + height <= own.y;
  const search = { timeoutMs: SEARCH_MS, isWhole: true };
  const fields = await Promise.all([
    visibleControls(frame, { ...search, roles: [...FIELD_ROLES, role] }),
    visibleControls(frame, { ...search, roles: BOX_ROLES, fits: isAbove }),
    // LibreOffice's drop-downs are told as buttons that stay pressed.
    visibleControls(frame, { ...search, roles: [ROLE.toggle], fits: isDropDown }),
  ]);
  const places = await Promise.all(fields.flat().map(extentsOf));
  const isBehind = (place: PhysicalRect) => isInLine(place, own) && place.x > own.x;
  if (!places.every((place) => covers(place, own) || covers(own, place) || isBehind(place))) return false;
  // The title of several fields says less than a hint in one of them.
  if (places.some(isBehind) && (await descriptionOf(ref))) return false;
  // GTK programs also name panes for themselves.
  if ((await toolkitOf(frame)) === 'Qt') return true;
  const texts = await visibleControls(frame, { roles: [ROLE.label], timeoutMs: SEARCH_MS });
  return (await Promise.all(texts.map(nameOf))).some((text) => tidy(text) === title);
}
