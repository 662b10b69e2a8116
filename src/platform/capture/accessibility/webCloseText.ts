// Tells whether a text close to a field of a web page says more than the hint in it.
import { covers } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { isJoining } from './names';
import { FIELD_ROLES, ROLE } from './roles';
import { nameOf, roleOf } from './tree';
import {
  isBeside,
  isNear,
  isOnTop,
  isRightBefore,
  LINE_GAP,
  type Target,
  type Text,
} from './webCaptionPlace';
import { controlsIn } from './webControls';
import { mayShowHint } from './webHint';
import { captionCellOf } from './webTable';
import { lookOf, shownBlocks } from './webText';

const NO_LABELS: readonly number[] = [ROLE.heading, ROLE.list];
/** How much larger than those in the field the letters of a title are. */
export const TITLE_SIZE = 1.25;
/** Such a field is known by its hint, and what stands above it is searched. */
const SEARCHING = /search|filter|find/i;

/** How much larger a text is than the letters in the field, as far as the browser tells both. */
export async function sizeBeside(text: Ref, field: Ref): Promise<number> {
  const looks = await Promise.all([text, field].map((ref) => lookOf(ref)));
  const [size, own] = looks.map((look) => Number.parseFloat(look.size ?? ''));
  return size! / own!;
}

/**
 * Whether a text stands right above its field or before it, in letters as small. The hint in a field says less than that,
 * but more than the last one of several texts, such as the messages of a chat. In a table, it only explains the field.
 */
export async function isClose(
  { child, place }: Text,
  target: Target,
  shown: readonly Text[],
): Promise<boolean> {
  const { ref, place: field } = target;
  const isAbove = isOnTop(field, place);
  if (!isAbove && !isRightBefore(field, place)) return false;
  const [role, name, size] = await Promise.all([roleOf(child), nameOf(ref), sizeBeside(child, ref)]);
  // Firefox doesn't tell the letters of drop-downs.
  const isCaption = !NO_LABELS.includes(role) && !(size > TITLE_SIZE) && !SEARCHING.test(name);
  const [text = '', another] = isCaption ? await shownBlocks(child) : [];
  if (!text || another) return false;
  return isAbove
    ? !(await captionCellOf(ref)) && !(await isForSeveral(target, shown))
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
 * Whether a text above a field is about more than that: "Your details" stands above [First name] and [Last name], "Stay up
 * to date" above [E-mail] and "Subscribe". Then the hint says what belongs into the field.
 */
async function isForSeveral({ ref, place: field, part }: Target, shown: readonly Text[]): Promise<boolean> {
  const after = shown.filter(
    ({ place }) => place.y >= field.y && !covers(place, field) && isNear(field, place),
  );
  const roles = await Promise.all(after.map(({ child }) => roleOf(child)));
  // Such as the dash between two numbers.
  const next = after[roles.findIndex((role) => role !== ROLE.static)];
  const parts = next ? [part, next.child] : [part];
  const controls = (await Promise.all(parts.map(controlsIn))).flat().filter(([, path]) => path !== ref[1]);
  const isFurther = controls.map(async (control) => {
    const [role, place] = await Promise.all([roleOf(control), extentsOf(control)]);
    // One with a caption of its own begins lower than the part that holds both.
    if (FIELD_ROLES.includes(role)) return !next || place.y - next.place.y < LINE_GAP;
    const isInLine = isBeside(field, place);
    return isInLine && (await shownBlocks(control)).some((text) => /\p{L}/u.test(text));
  });
  return (await Promise.all(isFurther)).includes(true);
}
