import type { Ref } from './bus';
import { hasState, ROLE, STATE } from './roles';
import { isSheet } from './sheet';
import { isAlive, roleOf, sameRef, statesOf } from './tree';

const MOST_DOCUMENTS = 3;

/** The paragraphs and sheets that have told of the keyboard and not yet that they have lost it. */
export class OpenDocuments {
  /** The last one at the end. */
  private noted: Promise<readonly Ref[]> = Promise.resolve([]);

  clear(): void {
    this.noted = Promise.resolve([]);
  }

  /** This control has got the keyboard. */
  note(ref: Ref): void {
    const { noted } = this;
    this.noted = isDocument(ref).then(
      async (isOne) => {
        const others = (await noted).filter((one) => !sameRef(one, ref));
        return isOne ? [...others.slice(1 - MOST_DOCUMENTS), ref] : noted;
      },
      () => noted,
    );
  }

  forget(ref: Ref): void {
    this.noted = this.noted.then((documents) => documents.filter((one) => !sameRef(one, ref)));
  }

  /** As noted when this is called. */
  async latest(): Promise<Ref | undefined> {
    const documents = await this.noted;
    // The editor of a cell may go without a word.
    const isThere = await Promise.all(documents.map(isAlive));
    return documents[isThere.lastIndexOf(true)];
  }
}

/** A paragraph or a sheet, as far as a quick look tells. */
async function isDocument(ref: Ref): Promise<boolean> {
  const [states, role] = await Promise.all([statesOf(ref), roleOf(ref)]);
  if (role === ROLE.table) return isSheet(ref);
  return role !== ROLE.panel && hasState(states, STATE.editable) && hasState(states, STATE.multiLine);
}
