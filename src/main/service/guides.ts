import type { ServedApi } from '@shared/api';
import type { ApprovalService } from '../approval';
import type { GuideRepo } from '../db/guides';
import type { StepRepo } from '../db/steps';
import { createWholeGuide } from '../library/createWholeGuide';
import { removeGuideFolders } from '../library/deletedFiles';
import { duplicateGuide } from '../library/duplicateGuide';
import type { GuideFiles } from '../library/files';
import type { AfterHiding } from './afterHiding';
import type { Notify } from './changes';

interface GuideUses {
  guides: GuideRepo;
  steps: StepRepo;
  files: GuideFiles;
  approvals: ApprovalService;
  whenHidden: AfterHiding;
  notify: Notify;
}

export function guideOperations(uses: GuideUses): ServedApi['guides'] {
  const { guides, steps, files, approvals, whenHidden, notify } = uses;

  return {
    list(query) {
      const found = guides.list(query).map((guide) => approvals.decorate(guide));
      if (!query?.awaitingApproval) return found;
      // Once its request has expired, a guide that still equals its approved revision counts as approved.
      return found.filter(({ settings }) => settings.approval.status === 'review');
    },

    get(id) {
      const guide = guides.get(id);
      return guide && approvals.decorate(guide);
    },

    create: (input) => notify(guides.create(input)),
    createWhole: (guide) => notify(createWholeGuide(guides, steps, files, guide)),

    update(id, patch) {
      // Only the approval operations write the approval record.
      const { approval: _approval, ...settings } = patch.settings ?? {};
      return notify(approvals.decorate(guides.update(id, { ...patch, settings })));
    },

    setFavorite: (ids, favorite) => notify(guides.setFavorite(ids, favorite)),
    move: (ids, folderId) => notify(guides.move(ids, folderId)),
    duplicate: (id, texts) => whenHidden(() => notify(duplicateGuide(guides, files, id, texts))),

    async delete(ids) {
      // Copies of reusable steps become ordinary ones then.
      if (ids.some((id) => guides.get(id)?.settings.reusable)) await whenHidden(() => {});
      guides.delete(ids);
      removeGuideFolders(files, ids);
      notify(null);
    },

    setTags: (ids, change) => notify(guides.setTags(ids, change)),
    allTags: () => guides.allTags(),
  };
}
