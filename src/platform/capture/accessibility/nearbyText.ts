// Texts that belong to a control though they stand behind or below it.
import { Budget } from './budget';
import { ask, type Ref, read } from './bus';
import { firstIn, type Nearest } from './caption';
import { isBehind, isBeneath, textBehind } from './captionPlace';
import { extentsOf, isShown } from './extents';
import { isMeasure, isSentence, isShapeClass, tidy } from './names';
import { BOX_ROLES, controlTypeOf, FIELD_TYPES, ROLE } from './roles';
import {
  ancestorsOf,
  childCountOf,
  childOf,
  childrenOf,
  isLibreOffice,
  nameOf,
  parentOf,
  roleOf,
  toolkitOf,
} from './tree';
import { visibleControls } from './visibleControls';
import { childrenInView, isText } from './wrappers';

const SEARCH_MS = 500;
const LONGEST_TEXT = 60;
const DEEPEST_BOX = 3;
/** How much higher than wide a slider is that goes up and down. */
const UPRIGHT_SHAPE = 2;

/** Some boxes to tick are told without the text behind them. */
export async function textBehindBox(ref: Ref): Promise<string> {
  if (!BOX_ROLES.includes(await roleOf(ref))) return '';
  const own = await extentsOf(ref);
  const budget = new Budget(SEARCH_MS);
  for await (const above of ancestorsOf(ref, DEEPEST_BOX)) {
    const parts = await budget.map(await childrenInView(above, budget), async (child) => {
      const { inner, role } = await firstIn(child);
      if (!(isText(role) || BOX_ROLES.includes(role)) || !(await isShown(inner))) return [];
      return [{ inner, isText: isText(role), place: await extentsOf(inner) }];
    });
    const behind = textBehind(own, parts.flat());
    if (behind === null) return '';
    const name = behind ? tidy(await nameOf(behind.inner)) : '';
    if (name) return name;
  }
  return '';
}

/**
 * Some programs put a field before its caption, as they do a check box. Short texts behind fields are units, and so is
 * "MB per file".
 */
export async function textBehindField(ref: Ref, nearest: Nearest): Promise<string> {
  const row = await parentOf(ref);
  if ((await toolkitOf(ref)) !== 'gtk' || (await childCountOf(row)) !== 2) return '';
  const text = (await childrenOf(row)).find((child) => child[1] !== ref[1]);
  if (!text || (await roleOf(text)) !== ROLE.label || !(await isShown(text))) return '';
  const [name, own, place] = await Promise.all([nameOf(text), extentsOf(ref), extentsOf(text)]);
  if (!isBehind(place, own) || !/^\p{Lu}\p{Ll}.*\s\p{L}/u.test(name) || isSentence(name)) return '';
  const caption = await nearest();
  return caption?.isInLine || /:\s*$/.test(caption?.text ?? '') ? '' : tidy(name);
}

/** A text stands under its button where that is a mere picture, and under an upright slider. */
export async function textBeneath(ref: Ref): Promise<string> {
  const [role, own, parent] = await Promise.all([roleOf(ref), extentsOf(ref), parentOf(ref)]);
  const kind = controlTypeOf(role);
  const isSlider = kind === 'Slider' && own.height > UPRIGHT_SHAPE * own.width;
  if (!isSlider && (FIELD_TYPES.includes(kind) || (await childCountOf(parent)) !== 2)) return '';
  const texts = await visibleControls(parent, {
    roles: [ROLE.label, ROLE.static],
    fits: (place) => isBeneath(place, own),
    timeoutMs: SEARCH_MS,
  });
  // An equalizer's slider is named after its frequency, but most other numbers are values or counts.
  const isValue = (name: string) => isMeasure(name) && !(isSlider && /hz$/i.test(name));
  const names = await Promise.all(texts.map(nameOf));
  return tidy(names.find((name) => !isValue(name) && !isSentence(name)) ?? '');
}

/** What a placeholder of a slide shows, where that is one short paragraph. */
export async function textOfShape(ref: Ref): Promise<string> {
  if (!(await isLibreOffice(ref)) || !isShapeClass(await nameOf(ref))) return '';
  if ((await childCountOf(ref)) !== 1) return '';
  return tidy(await shortText(await childOf(ref, 0)));
}

export async function shortText(ref: Ref): Promise<string> {
  const length = await read<number>(ref, 'Text.CharacterCount');
  return length > LONGEST_TEXT ? '' : ask<string>(ref, 'Text.GetText', 'ii', 0, length);
}
