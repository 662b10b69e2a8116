import { describe, expect, it } from 'vitest';
import { picker } from '../../../test/support/cloudService/unsteady';
import { noApproval } from '../approval';
import { applyApproval, isApproverRole, returnedSop, withoutSignOff } from './applyApproval';
import { emptySop, normalizeSop, type SopInfo } from './sop';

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

  it('signs only as an approver, and writes no name over an author', () => {
    const signoff = ['Designer', 'Assignee', 'Author'].map((role) => ({ role, name: 'Eve', date: 'May' }));
    expect(applyApproval({ ...emptySop, signoff }, facts).signoff).toEqual([
      ...signoff,
      { role: 'Approved by', name: 'Ann', date: '2 June' },
    ]);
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

describe('returnedSop', () => {
  const signer = (role: string, name: string, date = '') => ({ role, name, date });
  const typed = {
    ...emptySop,
    effectiveDate: '1 May',
    approver: 'Dr. Adler',
    revisions: [
      { revision: '0.9', date: 'April', author: 'Tove', change: 'Trial' },
      { revision: '1.0', date: '1 May', author: 'Tove', change: 'Initial release' },
    ],
    signoff: [
      signer('Prepared by', ''),
      signer('Reviewed by', 'Eve'),
      signer('Reviewed by', 'Ben'),
      signer('Approved by', 'Dr. Adler'),
    ],
  };

  /** The document and its record after somebody has approved these revisions. */
  function approve(sop: SopInfo, by: string, revisions: string[]) {
    const record = { ...noApproval };
    for (const revision of revisions) {
      const facts = { revision, date: `${by}, ${revision}`, approvedBy: by, author: by, requestDate: 'June' };
      sop = applyApproval(sop, { ...facts, change: 'Fine' });
      const entry = { action: 'approved', at: '', by, note: 'Fine', revision } as const;
      record.history = [...record.history, entry];
    }
    return { sop, record };
  }

  it.each([
    { here: [], there: ['1.0'] },
    { here: [], there: ['1.0', '1.1'] },
    { here: ['1.0'], there: [] },
    { here: ['1.0', '1.1'], there: ['1.1', '1.2'] },
  ])('changes neither document, with $here approved here and $there in the copy', ({ here, there }) => {
    const own = approve(typed, 'Ann', here);
    const copy = approve(withoutSignOff(own.sop, own.record), 'Jon', there);
    const back = returnedSop(withoutSignOff(copy.sop, copy.record), own.sop, own.record);
    expect({ ...back, revision: own.sop.revision }).toEqual(own.sop);
    expect(returnedSop(withoutSignOff(back, own.record), copy.sop, copy.record)).toEqual({
      ...copy.sop,
      // Whoever was named where the colleague signed comes in a row of its own.
      signoff: expect.arrayContaining(copy.sop.signoff),
    });
  });

  it.each([[[]], [['1.0']]])('takes what was typed in the copy, with %j approved here', (here) => {
    const { sop, record } = approve(typed, 'Ann', here);
    const copy = withoutSignOff(sop, record);
    const planned = { revision: '2.0', date: '', author: 'Jon', change: 'Other valve' };
    const corrected = { ...typed.revisions[0]!, change: 'Trial in ward 3' };
    const [author, , ben, approver] = copy.signoff;
    const edited = {
      ...copy,
      owner: 'Jon',
      revisions: [corrected, ...copy.revisions.slice(1), planned],
      signoff: [author!, ben!, signer('Reviewed by', 'Kim'), approver!],
    };
    expect(returnedSop(edited, sop, record)).toEqual({
      ...sop,
      owner: 'Jon',
      revisions: [corrected, sop.revisions[1], planned],
      signoff: [sop.signoff[0], ben, signer('Reviewed by', 'Kim'), sop.signoff[3]],
    });
  });

  it('leaves a revision that was begun here since the copy was approved', () => {
    const { sop, record } = approve(typed, 'Ann', ['1.0']);
    const begun = { ...sop, revision: '1.1', effectiveDate: 'July', approver: 'Zoe' };
    expect(returnedSop(withoutSignOff(sop, record), begun, record)).toEqual(begun);
  });

  const revised = (revision: string, change: string, date = '', author = '') => ({
    revision,
    date,
    author,
    change,
  });
  const trial = revised('0.9', 'Trial', 'April', 'Tove');
  const valve = revised('1.0', 'New valve', 'May', 'Tove');
  const ann = signer('Approved by', 'Ann', 'Ann, 1.0');

  it.each([
    ['a corrected number', [revised('O.9', 'Trial', 'April', 'Tove'), valve], [trial, valve], [trial, valve]],
    ['a deleted row', [trial, valve], [valve], [valve]],
    [
      'a new row above others without numbers',
      [revised('', 'Trial', 'April', 'Tove')],
      [revised('', 'Longer'), revised('', 'Trial', 'April', 'Tove')],
      [revised('', 'Longer'), revised('', 'Trial', 'April', 'Tove')],
    ],
    [
      'a row whose date and author an approval there wrote over',
      [valve],
      [revised('1.0', 'New valve')],
      [valve],
    ],
    ['no row, as an approval there wrote over it', [trial, valve], [trial], [trial, valve]],
  ])('brings %s back to a draft', (_, own, sent, revisions) => {
    const copy = { ...emptySop, revisions: sent };
    expect(returnedSop(copy, { ...emptySop, revisions: own }, noApproval).revisions).toEqual(revisions);
  });

  it.each([
    ['typed in the emptied row', [signer('Approved by', 'Kim')], [ann, signer('Approved by', 'Kim')]],
    [
      'added above',
      [signer('Approved by', 'Kim'), signer('Approved by', '')],
      [signer('Approved by', 'Kim'), ann],
    ],
    ['added below', [signer('Approved by', ''), signer('QA', 'Kim')], [ann, signer('QA', 'Kim')]],
  ])(
    'takes a signer who was %s of an approved document, and loses none entered since',
    (_, sent, signoff) => {
      const eve = signer('Reviewed by', 'Eve');
      const { sop, record } = approve({ ...emptySop, signoff: [signer('Approved by', '')] }, 'Ann', ['1.0']);
      const copy = { ...withoutSignOff(sop, record), signoff: sent };
      expect(returnedSop(copy, sop, record).signoff).toEqual(signoff);
      const later = { ...sop, signoff: [...sop.signoff, eve] };
      expect(returnedSop(copy, later, record).signoff).toEqual(expect.arrayContaining([...signoff, eve]));
    },
  );

  it('plans the next revision in a copy, whose number, date and approver wait until it is begun here', () => {
    const { sop, record } = approve(emptySop, 'Ann', ['1.0']);
    const plan = { revision: '2.0', effectiveDate: 'July', approver: 'Dr. Kim' };
    const rows = [revised('1.0', 'First issue'), revised('2.0', 'Longer')];
    const copy = { ...withoutSignOff(sop, record), ...plan, revisions: rows };
    const revisions = [...sop.revisions, ...rows];
    expect(returnedSop(copy, sop, record)).toEqual({ ...sop, revisions });
    expect(returnedSop(copy, { ...sop, revision: '1.1' }, record)).toEqual({ ...sop, ...plan, revisions });
  });

  it('loses nothing that either side typed, and neither loses nor invents an approval', () => {
    for (let seed = 1; seed < 300; seed += 1) {
      const pick = picker(seed);
      let count = 0;
      const text = () => {
        count += 1;
        return `text ${count};`;
      };
      const revision = () => revised(pick(['', '0.9', '1.0', '1.1']), text(), pick(['', text()]), text());
      const person = () => signer(pick(['Prepared by', 'Reviewed by', 'Approved by']), text());
      const some = <T>(make: () => T) => Array.from({ length: pick([0, 1, 2, 3]) }, make);
      const typed = { ...emptySop, revisions: some(revision), signoff: some(person) };
      const { sop, record } = approve(typed, 'Ann', pick([[], ['1.0']]));

      const edited = structuredClone(withoutSignOff(sop, record));
      const { revisions, signoff } = edited;
      const replaced: unknown[] = [];
      const edits = [
        () => revisions.unshift(revision()),
        () => signoff.push(person()),
        () => replaced.push(revisions.shift()),
        () => replaced.push(signoff.pop()),
        () => {
          const [row, person] = [revisions[0], signoff[0]];
          replaced.push(row?.change, person?.name);
          if (row) row.change = text();
          if (person) person.name = text();
        },
      ];
      for (const edit of some(() => pick(edits))) edit();
      const theirs = approve(edited, 'Jon', pick([[], ['1.0'], ['1.1']]));
      const copy = withoutSignOff(theirs.sop, theirs.record);
      const back = returnedSop(copy, sop, record);

      const textsOf = (value: unknown): string[] => JSON.stringify(value).match(/text \d+;/g) ?? [];
      const kept = textsOf(sop).filter((known) => !textsOf(replaced).includes(known));
      const lost = [...kept, ...textsOf(copy)].filter((known) => !textsOf(back).includes(known));
      expect([seed, lost]).toEqual([seed, []]);
      const signed = [...sop.revisions, ...sop.signoff].filter((row) => JSON.stringify(row).includes('Ann'));
      expect([...back.revisions, ...back.signoff]).toEqual(expect.arrayContaining(signed));
      expect(JSON.stringify(back)).not.toContain('Jon');
      expect(JSON.stringify(withoutSignOff(back, record))).not.toContain('Ann');
    }
  });
});
