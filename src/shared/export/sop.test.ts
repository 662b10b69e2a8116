import { describe, expect, it } from 'vitest';
import { type ApprovalEvent, noApproval } from '../approval';
import { applyApproval, isApproverRole, keepSignOff, withoutSignOff } from './applyApproval';
import { emptySop, normalizeSop } from './sop';

describe('normalizeSop', () => {
  it('cuts long texts and replaces values of the wrong kind', () => {
    const row = { revision: 'x'.repeat(600), date: 5 };
    const saved = {
      docNumber: 'x'.repeat(150),
      revision: 5,
      revisions: [null, ...Array(150).fill(row)],
      signoff: 'x',
      extra: 1,
    };
    const revisions = Array(100).fill({ revision: 'x'.repeat(500), date: '', author: '', change: '' });
    expect(normalizeSop(saved)).toEqual({ ...emptySop, docNumber: 'x'.repeat(120), revisions });
  });

  it('keeps what was emptied on purpose', () => {
    expect(normalizeSop({ revision: '', signoff: [] })).toEqual({ ...emptySop, revision: '', signoff: [] });
  });
});

describe('applyApproval', () => {
  const facts = {
    revision: '1.0',
    date: '2 June',
    approvedBy: 'Ann',
    author: 'Bob',
    requestDate: '1 June',
    change: '',
  };
  const row = (revision: string, change: string) => ({ revision, date: '2 June', author: 'Bob', change });

  it('writes the first release of a new document', () => {
    expect(applyApproval(emptySop, facts)).toEqual({
      ...emptySop,
      effectiveDate: '2 June',
      approver: 'Ann',
      revisions: [row('1.0', 'Initial release')],
      signoff: [
        { role: 'Prepared by', name: 'Bob', date: '1 June' },
        { role: 'Approved by', name: 'Ann', date: '2 June' },
      ],
    });
  });

  const blank = { revision: '', date: '', author: '', change: '' };

  it('adds the release before when the history is empty', () => {
    const sop = { ...emptySop, effectiveDate: 'May', owner: 'Eve', revisions: [blank] };
    expect(applyApproval(sop, { ...facts, revision: '2.0' }).revisions).toEqual([
      { revision: '1.0', date: 'May', author: 'Eve', change: 'Initial release' },
      row('2.0', 'Updated'),
    ]);
  });

  it('replaces the row of a revision approved again', () => {
    const sop = { ...emptySop, revisions: [row('1.0 ', 'Old'), row('2.0', 'Other')] };
    expect(applyApproval(sop, { ...facts, change: 'New' }).revisions).toEqual([
      row('1.0', 'New'),
      row('2.0', 'Other'),
    ]);
  });

  it('keeps the text that a person gave the revision, unless the approval brings another', () => {
    const sop = { ...emptySop, revisions: [row('1.0', 'First issue')] };
    expect(applyApproval(sop, facts).revisions).toEqual([row('1.0', 'First issue')]);
  });

  it('keeps the newest revision of a full history', () => {
    const revisions = Array.from({ length: 100 }, (_, place) => row(`0.${place}`, ''));
    const approved = normalizeSop(applyApproval({ ...emptySop, revisions }, facts));
    expect(approved.revisions.at(-1)).toEqual(row('1.0', 'Updated'));
  });

  it('signs only as an approver, and writes no name over an author whom a person typed', () => {
    const signoff = ['Designer', 'Assignee', 'Author'].map((role) => ({ role, name: 'Eve', date: '' }));
    expect(applyApproval({ ...emptySop, signoff }, facts).signoff).toEqual([
      ...signoff,
      { role: 'Approved by', name: 'Ann', date: '2 June' },
    ]);
  });

  it.each([
    ['a changed document', false, 'Cy', '8 June'],
    ['an unchanged document', true, 'Bob', '1 June'],
  ])('names who prepared %s', (_, isUnchanged, name, date) => {
    const next = { ...facts, revision: '1.1', author: 'Cy', requestDate: '8 June', isUnchanged };
    const [author] = applyApproval(applyApproval(emptySop, facts), next).signoff;
    expect(author).toEqual({ role: 'Prepared by', name, date });
  });

  it('keeps the name that a person typed over the one from an approval', () => {
    const approved = applyApproval(emptySop, facts);
    const signoff = approved.signoff.map((row) => ({ ...row, name: 'Dr. Bob' }));
    const next = { ...facts, revision: '1.1', author: 'Cy', requestDate: '8 June' };
    expect(applyApproval({ ...approved, signoff }, next).signoff[0]!.name).toBe('Dr. Bob');
  });

  it.each([
    ['the only row', ['Eve'], ['Ann signed']],
    ['the rows with the name', ['', 'ann (ann@example.com)', 'Eve'], ['', 'Ann signed', 'Eve']],
    ['the blank rows', ['Eve', '', ''], ['Eve', 'Ann signed', 'Ann signed']],
    ['a new row', ['Eve', 'Bo'], ['Eve', 'Bo', 'Ann signed']],
  ])('has the approver sign %s', (_, names, signed) => {
    const signoff = names.map((name) => ({ role: 'Approved by', name, date: '' }));
    const rows = applyApproval({ ...emptySop, signoff }, facts).signoff;
    expect(rows.map(({ name, date }) => name + (date && ' signed'))).toEqual(signed);
  });

  it('leaves no date in a copy, even when nobody is asked to sign', () => {
    const approved = { ...applyApproval(emptySop, facts), signoff: [] };
    const entry = { action: 'approved', at: '', by: 'Ann', note: '', revision: '1.0' } as const;
    expect(withoutSignOff(approved, { ...noApproval, history: [entry] })).toEqual({
      ...emptySop,
      revisions: [{ revision: '1.0', date: '', author: '', change: 'Initial release' }],
      signoff: [],
    });
  });

  it.each([
    ['Signed off by', true],
    ['Sign-off', true],
    ['APPROVER', true],
    ['Countersigned by', true],
    ['Designer', false],
    ['Reviewer', false],
  ])('takes "%s" for an approver: %s', (role, approver) => {
    expect(isApproverRole(role)).toBe(approver);
  });
});

it('keeps what an approval wrote until something arrives that knows of that approval', () => {
  const here = { ...emptySop, owner: 'Ann', revision: '2.0', approver: 'Ann' };
  const arriving = { ...emptySop, owner: 'Bo', revision: '1.1', signoff: [] };
  const [first, last] = ['1', '2'].map(
    (at): ApprovalEvent => ({ action: 'approved', at, by: 'Ann', note: '', revision: `${at}.0` }),
  ) as [ApprovalEvent, ApprovalEvent];
  const approval = (...history: ApprovalEvent[]) => ({ ...noApproval, history });
  const after = (...known: ApprovalEvent[]) =>
    keepSignOff(
      { sop: arriving, approval: approval(...known) },
      { sop: here, approval: approval(first, last) },
    );
  expect(keepSignOff({ sop: arriving, approval: noApproval }, { sop: here, approval: noApproval })).toBe(
    arriving,
  );
  expect([after(), after(first), after(first, last)]).toEqual([
    { ...here, owner: 'Bo' },
    { ...here, owner: 'Bo' },
    arriving,
  ]);
});
