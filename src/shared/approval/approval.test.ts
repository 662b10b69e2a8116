import { describe, expect, it } from 'vitest';
import { type Approval, type ApprovalAction, noApproval, normalizeApproval } from '.';
import { type ApprovalState, approvalState } from './state';

const at = '2025-06-01T12:00:00.000Z';
const event = (action: ApprovalAction, revision = '') => ({ action, at, by: '', note: '', revision });
const remote = { id: 'r', fingerprint: 'f', expiresAt: at, status: 'pending', revision: '1.0' };

describe('normalizeApproval', () => {
  it('drops what it cannot trust', () => {
    const saved = {
      status: 'pending',
      reviewer: 'x'.repeat(300),
      requestedBy: 5,
      approvedAt: 'soon',
      fingerprint: 7,
      history: [{ ...event('approved'), action: 'opened' }, { action: 'approved', at: 'once' }, null],
      remote: { id: 'r', fingerprint: 'f' },
      approvedContext: 'A'.repeat(64),
    };
    expect(normalizeApproval(saved)).toEqual({ ...noApproval, reviewer: 'x'.repeat(254) });
    expect(normalizeApproval('approved')).toEqual(noApproval);
  });

  it('keeps a sound record, with the newest part of its history', () => {
    const sound: Approval = {
      ...noApproval,
      status: 'approved',
      approvedAt: at,
      fingerprint: 'abc',
      history: Array.from({ length: 250 }, (_, place) => event('reminded', `${place}`)),
      remote,
      lastRemoteId: 'r0',
      approvedVersionId: 'v',
      approvedContext: 'a'.repeat(64),
    };
    expect(normalizeApproval(sound)).toEqual({ ...sound, history: sound.history.slice(50) });
  });
});

describe('approvalState', () => {
  const before = Date.parse(at) - 1;
  const after = Date.parse(at) + 3_600_000;
  const cases: [ApprovalState, Partial<Approval>, { now?: number; approvalChanged?: boolean }?][] = [
    ['none', {}],
    ['draft', { status: 'draft' }],
    ['review', { status: 'review' }],
    ['review', { status: 'review', remote }, { now: before }],
    ['expired', { status: 'review', remote }, { now: after }],
    ['expired', { status: 'review', remote: { ...remote, status: 'expired' } }, { now: before }],
    ['changed', { status: 'review', remote: { ...remote, status: 'approved' } }, { now: after }],
    ['withdrawn', { status: 'none', history: [event('requested'), event('withdrawn')] }],
    ['withdrawn', { status: 'draft', history: [event('withdrawn')] }],
    ['changes-requested', { status: 'draft', history: [event('changes-requested')] }],
    ['approved', { status: 'approved', history: [event('withdrawn')] }, { approvalChanged: false }],
    ['changed', { status: 'approved' }, { approvalChanged: true }],
  ];

  it.each(cases)('%s: %j %j', (state, approval, { now, approvalChanged } = {}) => {
    const guide = { settings: { approval: { ...noApproval, ...approval } }, approvalChanged };
    expect(approvalState(guide, now)).toBe(state);
  });
});
