import type { Gesture, Pointer, Stage } from './gesture';

export function pan(stage: Stage, press: Pointer, area: Element): Gesture {
  const { scrollLeft, scrollTop } = area;
  stage.show({ panning: true });
  return {
    move: ({ client }) =>
      area.scrollTo(scrollLeft - (client.x - press.client.x), scrollTop - (client.y - press.client.y)),
    release() {},
  };
}
