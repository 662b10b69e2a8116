// Some forms send a password with the address of the next page. What its field tells shows which part of that it is.
import { noteSecretName } from '../addressSecrets';
import { ask, type Ref, read } from './bus';
import { busMap } from './busMaps';
import { ROLE, rolesOf } from './roles';
import { attributesOf, holderOf } from './tree';
import { visibleControls } from './visibleControls';

interface Entered {
  /** The address of its page. */
  page: URL;
  /** In letters. Those themselves are never read. */
  length: number;
  /** What the fields beside it hold. */
  others: string[];
}

/** By field, until its browser shows the page that follows. */
const entered = busMap<Entered>();

const lengthOf = (field: Ref) => read<number>(field, 'Text.CharacterCount');

export async function addressOf(page: Ref): Promise<string | undefined> {
  const about = await ask<Record<string, string>>(page, 'Document.GetAttributes');
  return about.URI || about.DocURL;
}

/** Takes note of a field for passwords in a page. Answers whether it holds one. */
export async function noteEntered(field: Ref): Promise<boolean> {
  const page = await holderOf(field, [ROLE.documentWeb]);
  const address = page && (await addressOf(page));
  const [attributes, length] = await Promise.all([attributesOf(field), lengthOf(field)]);
  if (!address) return length > 0;
  const name = attributes['html-input-name'];
  if (name) noteSecretName(address, name);
  else entered.set(field.join(' '), { page: new URL(address), length, others: await textsBeside(page) });
  return length > 0;
}

/** A text has changed, maybe that of such a field: Enter often follows before the next look. */
export async function noteTyped(ref: Ref): Promise<void> {
  const known = entered.get(ref.join(' '));
  if (known) known.length = await lengthOf(ref);
}

async function textsBeside(page: Ref): Promise<string[]> {
  const roles = rolesOf('Edit').filter((role) => role !== ROLE.passwordText);
  const fields = await visibleControls(page, { roles });
  const texts = fields.map((field) => ask<string>(field, 'Text.GetText', 'ii', 0, -1).catch(() => ''));
  return (await Promise.all(texts)).filter(Boolean);
}

/** Firefox does not tell what a page calls its field: there, the length of the password tells it. */
export function noteOpened([program]: Ref, address: string): void {
  const { host, pathname, search, searchParams } = new URL(address);
  const values = [...searchParams.values()];
  for (const [field, { page, length, others }] of entered) {
    const isSame = page.pathname === pathname && page.search === search;
    if (!field.startsWith(`${program} `) || page.host !== host || isSame) continue;
    entered.delete(field);
    // Most forms send nothing with the address, which may hold something as long all the same.
    const isSent =
      others.length === 0 || others.some((text) => values.some((value) => value.startsWith(text)));
    for (const [name, value] of isSent && length > 0 ? searchParams : [])
      if (Array.from(value).length === length) noteSecretName(address, name);
  }
}
