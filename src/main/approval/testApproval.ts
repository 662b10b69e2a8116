import { approvalState } from '@shared/approval/state';
import type { Cloud } from '../cloud';
import { picture, testService } from '../service/testService';

/** A guide of two steps, the first with a blurred screenshot, behind the real operations. */
export async function testApproval(cloud?: Cloud) {
  const service = testService(cloud);
  const { api } = service;
  await api.settings.update({ general: { userName: ' Ann ', dateFormat: 'YYYY-MM-DD' } });
  const { id } = await api.guides.create({ title: 'Printer' });
  const first = (await api.steps.addImages(id, [picture()], null))[0]!.id;
  await api.steps.update(first, { title: 'Open' });
  const blur = { kind: 'blur', id: 'b', x: 0, y: 0, width: 9, height: 9, reason: 'manual' } as const;
  await api.steps.setImageEdits(first, { annotations: [blur], crop: null });
  const second = (await api.steps.create(id, { title: 'Print', description: '<p>Now</p>' })).id;
  const guide = async () => (await api.guides.get(id))!;
  return {
    ...service,
    id,
    first,
    second,
    guide,
    state: async () => approvalState(await guide()),
    approve: async (revision = '1.0', seen?: string) =>
      api.approval.approve(id, { revision, change: '', date: '2026-03-02', requestDate: '', seen }),
  };
}

export type TestApproval = Awaited<ReturnType<typeof testApproval>>;
