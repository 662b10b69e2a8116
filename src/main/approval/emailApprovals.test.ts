import { randomBytes } from 'node:crypto';
import type { EmailReviewRequest } from '@shared/approval/requests';
import { DAY } from '@shared/approval/review';
import { expect, onTestFinished, test, vi } from 'vitest';
import { testCloud, testCloudService } from '../../../test/support/cloudService/testCloud';
import { Reply } from '../../../test/support/standInServer';
import { testApproval } from './testApproval';

const DECISION = {
  decidedBy: 'bo@example.com',
  decidedName: ' Bo ',
  decidedAt: '2026-03-02T01:00:00+02:00',
  decisionNote: 'Fine',
};

async function emailing() {
  const service = await testCloudService();
  const t = await testApproval(testCloud(service));
  const request = async (changes: Partial<EmailReviewRequest> = {}): Promise<EmailReviewRequest> => ({
    email: true,
    reviewer: ' bo@example.com ',
    note: '',
    revision: '2.0',
    expectedUpdatedAt: (await t.guide()).updatedAt,
    expectedContext: '[]',
    snapshot: { title: 'Printer', intro: '', steps: [] },
    ...changes,
  });
  return {
    ...t,
    service,
    request,
    send: async (changes?: Partial<EmailReviewRequest>) =>
      t.api.approval.request(t.id, await request(changes)),
    /** The service's state changes, and the application checks. */
    report: async (members: object) => {
      Object.assign([...service.reviews.values()][0]!, members);
      return (await t.api.approval.refresh(t.id)).settings;
    },
  };
}

test('an approval counts only for the reviewed content, under the reviewer’s name', async () => {
  const { api, first, send, report, state, approve } = await emailing();
  await send();
  await expect(approve()).rejects.toThrow('This review was emailed.');
  await api.steps.update(first, { title: 'Other' });
  await report({ status: 'approved', ...DECISION, notificationPending: true });
  expect(await state()).toBe('changed');

  await api.steps.update(first, { title: 'Open' });
  const { approval, sop } = await report({});
  expect(await state()).toBe('approved');
  expect(sop).toMatchObject({
    revision: '2.0',
    approver: 'Bo (bo@example.com)',
    effectiveDate: '2026-03-01',
  });
  expect([approval.remote, approval.lastRemoteId]).toEqual([undefined, expect.any(String)]);
  expect((await report({ notificationPending: false })).approval.lastRemoteId).toBeUndefined();
});

test('content that equals the approved revision is approved once a review of other content is decided', async () => {
  const { api, first, send, report, state, approve } = await emailing();
  await approve();
  await api.steps.update(first, { title: 'Other' });
  await send();
  await api.steps.update(first, { title: 'Open' });
  expect(await state()).toBe('review');
  await report({ status: 'approved', ...DECISION });
  expect(await state()).toBe('approved');
  await api.steps.update(first, { title: 'Other' });
  expect((await report({})).approval.revision).toBe('2.0');
});

test('the same goes for a review that nobody decided in time', async () => {
  const { api, first, send, report, state, approve } = await emailing();
  const listed = async () => [await state(), (await api.guides.list({ awaitingApproval: true })).length];
  await approve();
  await api.steps.update(first, { title: 'Other' });
  await send();
  expect(await listed()).toEqual(['review', 1]);
  await report({ status: 'expired' });
  expect(await listed()).toEqual(['expired', 1]);
  await api.steps.update(first, { title: 'Open' });
  expect(await listed()).toEqual(['approved', 0]);
});

test.for<[object, string]>([
  [{ status: 'changes-requested', ...DECISION }, 'changes-requested'],
  [{ status: 'withdrawn' }, 'withdrawn'],
  [{ status: 'expired' }, 'expired'],
])('the report %j is applied once', async ([members, shown]) => {
  const { send, report, state, changes } = await emailing();
  await send();
  changes();
  await report(members);
  await report(members);
  expect([await state(), changes()]).toEqual([shown, 1]);
});

test.for<[object, string]>([
  [{ fingerprint: 'other' }, 'does not match this guide'],
  [{ decidedAt: 'soon' }, 'decision is incomplete'],
  [{ revision: ' ' }, 'Enter the revision'],
])('an approval with %j is refused', async ([members, message]) => {
  const { send, report, state } = await emailing();
  await send();
  await expect(report({ status: 'approved', ...DECISION, ...members })).rejects.toThrow(message);
  expect(await state()).toBe('review');
});

test.for<[Partial<EmailReviewRequest>, string]>([
  [{ reviewer: 'bo@example' }, 'valid reviewer email'],
  [{ expectedUpdatedAt: 'earlier' }, 'changed while preparing'],
  [{ expectedContext: '[{}]' }, 'Placeholder values changed'],
  [{ snapshot: { title: 'é'.repeat(1_500_000), intro: '', steps: [] } }, 'too large'],
])('nothing is uploaded of a bad request (%#)', async ([changes, message]) => {
  const { send, service } = await emailing();
  await expect(send(changes)).rejects.toThrow(message);
  expect(service.requests).toEqual([]);
});

test('an edit during the upload withdraws the request, and other updates are refused meanwhile', async () => {
  const { api, id, first, send, service, state, approve } = await emailing();
  let meanwhile: PromiseSettledResult<unknown>[] = [];
  service.fault('POST */reviews', async () => {
    await api.steps.update(first, { title: 'Other' });
    meanwhile = await Promise.allSettled([approve(), api.approval.refresh(id)]);
  });
  await expect(send()).rejects.toThrow('The guide changed while sending.');
  expect(meanwhile.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect([service.reviews.size, await state()]).toEqual([0, 'none']);
});

test('a new request replaces the pending one, or leaves it when that cannot be deleted', async () => {
  const { send, service } = await emailing();
  await send();
  const { remote } = (await send()).settings.approval;
  service.fault('DELETE *', new Reply(500));
  await expect(send()).rejects.toThrow('500');
  expect([...service.reviews.keys()]).toEqual([remote!.id]);
});

test('an expired request is renewed, but only for the content it was made of', async () => {
  const { api, id, first, send, report, request, state } = await emailing();
  await send();
  await api.approval.remind(id);
  await report({ status: 'expired' });
  const { history } = (await api.approval.resend(id, await request())).settings.approval;
  expect(history.map(({ action }) => action)).toEqual(['requested', 'reminded', 'resent']);
  expect(await state()).toBe('review');
  await api.steps.trash([first]);
  await expect(api.approval.remind(id)).rejects.toThrow('This guide changed.');
});

test.for([
  [404, 'withdrawn'],
  [410, 'withdrawn'],
  [503, 'review'],
] as const)('withdrawing with the answer %i leaves the state %s', async ([status, shown]) => {
  const { api, id, send, service, state } = await emailing();
  await send();
  service.fault('DELETE *', new Reply(status));
  await Promise.allSettled([api.approval.withdraw(id)]);
  expect(await state()).toBe(shown);
});

test.for([
  ['an account that does not have it', 404, 0, 'review'],
  ['an account that does not have it, expired', 404, 8, 'withdrawn'],
  ['another token of its account', 200, 0, 'withdrawn'],
] as const)('a review withdrawn with %s: %i after %i days', async ([, status, days, shown]) => {
  const { api, id, send, service, state } = await emailing();
  await send();
  service.token = `dvr_${randomBytes(24).toString('base64url')}`;
  await api.cloud.connect(service.token);
  service.fault('DELETE *', new Reply(status, {}));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + days * DAY });
  onTestFinished(() => void vi.useRealTimers());
  const [result] = await Promise.allSettled([api.approval.withdraw(id)]);
  expect([result.status, await state()]).toEqual([shown === 'review' ? 'rejected' : 'fulfilled', shown]);
});
