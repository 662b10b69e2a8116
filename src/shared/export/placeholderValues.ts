import type { Guide, Placeholder } from '../records';
import type { SopInfo } from './sop';

/** Values by placeholder key. */
export type PlaceholderTable = Record<string, string>;

export interface PlaceholderSource {
  guide: Pick<Guide, 'title' | 'settings'>;
  globalPlaceholders: readonly Placeholder[];
  /** The export's time as the person writes it, without and with the time of day. */
  date: string;
  dateTime: string;
}

/** What a guide's own texts may name. */
export function placeholderValues(source: PlaceholderSource, stepCount: number): PlaceholderTable {
  const own = [...source.globalPlaceholders, ...source.guide.settings.placeholders];
  return Object.fromEntries([
    ...own.flatMap(({ key, value }) => [
      [key, value],
      [key.toLowerCase(), value],
    ]),
    ['Date', source.date],
    ['Date_Time', source.dateTime],
    ['Guide_Title', source.guide.title],
    ['Step_Count', String(stepCount)],
  ]);
}

export function sopPlaceholders(sop: SopInfo): PlaceholderTable {
  return {
    Doc_Number: sop.docNumber,
    Revision: sop.revision,
    Effective_Date: sop.effectiveDate,
    Owner: sop.owner,
    Approver: sop.approver,
    Department: sop.department,
    Approved_Date: sop.signoff.find(({ role, date }) => /approv/i.test(role) && date)?.date ?? '',
  };
}

/**
 * What designs and covers may name beside that. `title` is the document's: filling is a single pass, so
 * a title with a placeholder of its own would otherwise be printed with that placeholder unfilled.
 */
export function designValues(
  values: PlaceholderTable,
  more: { title: string; sop: SopInfo; approvalStatus: string; company: string },
): PlaceholderTable {
  return {
    ...values,
    ...sopPlaceholders(more.sop),
    Approval_Status: more.approvalStatus,
    Company: more.company,
    Guide_Title: more.title,
  };
}
