import { escapeHtml } from '../richtext';
import type { SopInfo } from '../sop';

/** The document-control table: label and value. */
export function controlRows(sop: SopInfo): [string, string][] {
  return [
    ['Document number', sop.docNumber],
    ['Revision', sop.revision],
    ['Effective date', sop.effectiveDate],
    ['Department', sop.department],
    ['Owner', sop.owner],
    ['Approved by', sop.approver],
  ];
}

export const REVISION_COLUMNS: readonly string[] = ['Revision', 'Date', 'Author', 'Change'];

export function revisionRows(sop: SopInfo): string[][] {
  const rows = sop.revisions
    .map(({ revision, date, author, change }) => [revision, date, author, change])
    .filter((row) => row.some((cell) => cell));
  if (rows.length > 0) return rows;
  const { revision, effectiveDate, owner } = sop;
  return revision || effectiveDate ? [[revision, effectiveDate, owner, 'Initial release']] : [];
}

export const SIGNOFF_COLUMNS: readonly string[] = ['Role', 'Name', 'Signature', 'Date'];

export function signoffRows(sop: SopInfo): string[][] {
  const rows = sop.signoff
    .filter(({ role, name }) => role || name)
    .map(({ role, name, date }) => [role, name, '', date]);
  return rows.length > 0 ? rows : [['Approved by', sop.approver, '', '']];
}

export function keyValueTable(className: string, rows: readonly [string, string][]): string {
  const body = rows.map(
    ([label, value]) => `<tr><th scope="row">${escapeHtml(label)}</th><td>${escapeHtml(value)}</td></tr>`,
  );
  return `<table class="${className}"><tbody>${body.join('')}</tbody></table>`;
}

export function grid(className: string, columns: readonly string[], rows: readonly string[][]): string {
  const head = columns.map((column) => `<th scope="col">${escapeHtml(column)}</th>`).join('');
  const body = rows.map((row) => `<tr>${row.map((cell) => `<td>${escapeHtml(cell)}</td>`).join('')}</tr>`);
  return `<table class="${className}"><thead><tr>${head}</tr></thead><tbody>${body.join('')}</tbody></table>`;
}
