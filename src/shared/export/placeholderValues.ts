import { APPROVAL_LABELS, approvalState } from '../approval/state';
import type { Guide, Placeholder } from '../records';
import { fillPlaceholders } from './richtext';
import type { SopInfo } from './sop';

/** Values by placeholder key. */
export type PlaceholderTable = Record<string, string>;

export interface PlaceholderSource {
  guide: Pick<Guide, 'title' | 'settings' | 'approvalChanged'>;
  globalPlaceholders: readonly Placeholder[];
  /** The brand kit's name, empty while the kit is off. */
  company: string;
  /** The export's time as the person writes it, without and with the time of day. */
  date: string;
  dateTime: string;
}

/** For the guide's own texts. A key that the person has defined keeps their value. */
export function placeholderValues(source: PlaceholderSource, stepCount: number): PlaceholderTable {
  const own = [...source.globalPlaceholders, ...source.guide.settings.placeholders];
  const defined = new Set(own.map(({ key }) => key.toLowerCase()));
  return Object.fromEntries([
    ...Object.entries(documentValues(source)).filter(([key]) => !defined.has(key.toLowerCase())),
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

/** For designs and covers, where the built-in keys come first, unless they are empty. */
export function designValues(source: PlaceholderSource, stepCount: number): PlaceholderTable {
  const values = placeholderValues(source, stepCount);
  return {
    ...values,
    ...Object.fromEntries(Object.entries(documentValues(source)).filter(([, value]) => value)),
    // Filling is a single pass, so placeholders in the title are filled here.
    Guide_Title: fillPlaceholders(source.guide.title, values),
  };
}

function documentValues({ guide, company }: PlaceholderSource): PlaceholderTable {
  const approval = approvalState(guide);
  return {
    ...sopPlaceholders(guide.settings.sop),
    Approval_Status: approval === 'none' ? '' : APPROVAL_LABELS[approval],
    Company: company,
  };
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
