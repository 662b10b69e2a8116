// The frames and toolbars of text editors in web pages.
import type { PhysicalRect } from '../../types';
import { union } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { controlTypeOf, ROLE } from './roles';
import { attributesOf, childOf, indexOf, parentOf, roleOf } from './tree';
import { controlsIn } from './webControls';
import { isUnseen } from './webText';

const HIGHEST_BODY = 2;
const MOST_TOOLBARS = 5;
const TOOLBAR_GAP = 8;
const TOOLS = ['Button', 'ComboBox', 'Menu', 'MenuItem'];

/** Many text editors are pages of their own within the page. */
export async function editorFrame(ref: Ref): Promise<Ref | null> {
  let above = ref;
  for (let step = 0; step < HIGHEST_BODY; step++) {
    const isPage = (await roleOf(above)) === ROLE.documentWeb;
    above = await parentOf(above);
    if (isPage) return (await attributesOf(above)).tag === 'iframe' ? above : null;
  }
  return null;
}

/** The caption of a text editor stands above the menus and buttons for its styles. */
export async function withToolbars(outer: Ref, inner: Ref, field: PhysicalRect): Promise<PhysicalRect> {
  const index = await indexOf(inner);
  let editor = field;
  for (let at = index - 1; at >= Math.max(0, index - MOST_TOOLBARS); at--) {
    const before = await childOf(outer, at);
    const place = await extentsOf(before);
    if (isUnseen(place)) continue;
    const gap = Math.abs(editor.y - place.y - place.height);
    if (gap > TOOLBAR_GAP || place.width < field.width / 2 || !(await holdsTools(before))) break;
    editor = union(editor, place);
  }
  return editor;
}

async function holdsTools(ref: Ref): Promise<boolean> {
  const roles = await Promise.all((await controlsIn(ref)).map(roleOf));
  return roles.length > 1 && roles.every((role) => TOOLS.includes(controlTypeOf(role)));
}
