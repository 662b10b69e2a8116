import type { GuideMeMode, GuideMeState } from '../guideme';
import type { GuideMeLayout } from '../guideme/layout';
import { operations } from './operations';

export interface GuideMeApi {
  start(guideId: string, stepId: string | null, mode: GuideMeMode): Promise<GuideMeState>;
  /** While refreshing: takes the current step's screenshot now. */
  capture(): Promise<void>;
  stop(): Promise<void>;
  next(): Promise<void>;
  back(): Promise<void>;
  /** Follows a choice to a step id, or to "end". */
  choose(target: string): Promise<void>;
  /** Where the overlay's page draws the card and the ring. */
  layout(layout: GuideMeLayout): Promise<void>;
  state(): Promise<GuideMeState>;
}

export const guideMeMethods = operations<GuideMeApi>()(
  'start',
  'capture',
  'stop',
  'next',
  'back',
  'choose',
  'layout',
  'state',
);
