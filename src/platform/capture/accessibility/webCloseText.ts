// Tells whether a text close to a field of a web page says more than the hint in it.
import type { PhysicalRect } from '../../types';
import { inset, intersect, union } from '../rects';
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { CHILD, isExample, isJoining, wordsOf } from './names';
import { FIELD_ROLES, ROLE } from './roles';
import { ancestorsOf, indexOf, nameOf, parentOf, roleOf } from './tree';
import { distanceTo, isBeside, isOnTop, isRightBefore, type Target, type Text } from './webCaptionPlace';
import { controlsIn, firstOfRoles } from './webControls';
import { mayShowHint, placeholderOf } from './webHint';
import { neighboursOf } from './webNeighbours';
import { captionCellOf } from './webTable';
import { lookOf, ownText, shownBlocks } from './webText';

/** Ends what the page means as a caption, tied to its field or not. */
export const COLON = /\p{L}.*:\s*$/u;
const NO_LABELS: readonly number[] = [ROLE.heading, ROLE.list];
/** How much larger than those in the field the letters of a title are. */
export const TITLE_SIZE = 1.25;
/** Of the letters in a field beside those around it. */
const USUAL_SIZE = 5 / 6;
/** Such a field is known by its hint, and what stands above it is searched. */
const SEARCHING = /search|filter|find/i;
const HIGHEST_FORM = 4;
/** With room for a text between two fields. */
const FORM_GAP = 60;

export const endsWithColon = async (text: Ref) => COLON.test(await ownText(text));

/** A colon ties a text to what stands lower. */
const isAbove = async (field: PhysicalRect, { child, place }: Text) =>
  isOnTop(field, place) ||
  (!isBeside(field, place) && distanceTo(field, place, 'label') !== null && (await endsWithColon(child)));

/** How much larger a text is than the letters in the field. */
export async function sizeBeside(text: Ref, field: Ref, at = 0): Promise<number> {
  const around = ask<Record<string, string>>(await parentOf(field), 'Text.GetDefaultAttributes');
  const looks = await Promise.all([lookOf(text, at), lookOf(field), around.catch(() => null)]);
  const [size, own, usual] = looks.map((look) => Number.parseFloat(look?.size ?? ''));
  // Firefox doesn't tell the letters of drop-downs, and fields keep small ones on pages with large letters.
  return size! / (Math.max(own || 0, usual! * USUAL_SIZE || 0) || Number.NaN);
}

/** Whether a text stands right above its field or before it, in letters as small. In a table, it only explains the field. */
export async function isClose(near: Text, { ref, place: field }: Target): Promise<boolean> {
  const { child, place } = near;
  const isOver = await isAbove(field, near);
  if (!isOver && !isRightBefore(field, place)) return false;
  const [role, name, size] = await Promise.all([roleOf(child), nameOf(ref), sizeBeside(child, ref)]);
  const isCaption = !NO_LABELS.includes(role) && !(size > TITLE_SIZE) && !SEARCHING.test(name);
  const [text = '', another] = isCaption ? await shownBlocks(child) : [];
  if (!text || another) return false;
  return isOver
    ? !(await captionCellOf(ref)) && isAboveHint(ref, text)
    : (await isBesideHint(ref, text)) && isOnSameGround(child, ref);
}

/** Whether a text right before a field names it rather than its hint does, unlike the "to" of "1 to 5". */
export const isBesideHint = async (field: Ref, text: string) =>
  (await mayShowHint(field)) && !SEARCHING.test(await nameOf(field)) && !isJoining(text);

/** Unlike a unit that is joined with its field: "USD". */
async function isOnSameGround(text: Ref, field: Ref): Promise<boolean> {
  const [own, other] = await Promise.all([text, field].map((ref) => lookOf(ref)));
  return own!['bg-color'] === other!['bg-color'];
}

/**
 * Above a field with a hint, a text may be about more than that field: "Sign in" above [E-mail], or a name above [Add a
 * comment]. It counts where the hint repeats it or is an example, and in a form.
 */
export async function isAboveHint(field: Ref, text: string): Promise<boolean> {
  const hint = await hintIn(field);
  const words = wordsOf(hint);
  const isRepeated = wordsOf(text).every((word) => words.includes(word));
  return isExample(hint) || isRepeated || isInForm(field, hint);
}

/** Whether the next fields have texts above them too. */
export async function isInForm(field: Ref, hint = ''): Promise<boolean> {
  const others = await fieldsNear(field);
  const areCaptioned = others.map(async (other) => {
    // Below each post or product there may be a field for the same.
    return (!hint || (await hintIn(other)) !== hint) && hasTextOnTop(other);
  });
  return others.length > 0 && !(await Promise.all(areCaptioned)).includes(false);
}

/** Firefox tells it as the name of the field. */
const hintIn = async (field: Ref) => (await placeholderOf(field)) || nameOf(field);

/** The next fields of the same form. */
async function fieldsNear(field: Ref): Promise<Ref[]> {
  const around = inset(await extentsOf(field), -FORM_GAP);
  const fits = (place: PhysicalRect) => intersect(around, place) !== null;
  for await (const form of ancestorsOf(field, HIGHEST_FORM)) {
    const near = await firstOfRoles(form, FIELD_ROLES, 5, fits);
    const others = near.filter(([, path]) => path !== field[1]);
    if (others.length > 0) return others;
  }
  return [];
}

async function hasTextOnTop(field: Ref): Promise<boolean> {
  let own = await extentsOf(field);
  let inner = field;
  for (let step = 0; step < HIGHEST_FORM; step++) {
    const outer = await parentOf(inner);
    const [before, text, index] = await Promise.all([
      neighboursOf(inner, 'before'),
      ownText(outer),
      indexOf(inner),
    ]);
    // Firefox has no nodes for bare text.
    if (/\p{L}.*\n$/u.test(text.split(CHILD)[index] ?? '')) return true;
    const [button] = before;
    // A number can have a button on either side.
    const hasButton =
      button && isBeside(own, button.place) && (await roleOf(button.child)) === ROLE.pushButton;
    if (hasButton) own = union(own, button.place);
    const areAbove = await Promise.all(before.map((one) => isAbove(own, one)));
    const above = before[areAbove.indexOf(true)];
    if (above) return (await controlsIn(above.child)).length === 0;
    if (before.length > (hasButton ? 1 : 0)) return false;
    inner = outer;
  }
  return false;
}
