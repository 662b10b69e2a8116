import type { ServedApi } from '@shared/api';
import type { GuideMeController } from '../guideme';
import type { Notify } from './changes';

export function guideMeOperations(guideMe: GuideMeController): ServedApi['guideMe'] {
  return {
    start: (guideId, stepId, mode) =>
      guideMe.start(guideId, stepId, mode === 'refresh' ? 'refresh' : 'guide'),
    capture: () => guideMe.capture(),
    stop: () => guideMe.stop(),
    next: () => guideMe.next(),
    back: () => guideMe.back(),
    choose: (target) => guideMe.choose(target),
    layout: (layout) => guideMe.layout(layout),
    state: () => guideMe.current(),
  };
}

/** The screenshots that a refresh run retook. */
export function refreshOperations(guideMe: GuideMeController, notify: Notify): ServedApi['refresh'] {
  return {
    pending: (guideId) => guideMe.pending(guideId),
    apply: async (guideId, stepIds) => notify(await guideMe.apply(guideId, stepIds)),
    discard: (guideId) => guideMe.discard(guideId),
  };
}
