import { type Fault, Reply } from '../standInServer';
import type { CloudStandIn } from '.';
import { testCloud } from './testCloud';
import type { TestComputer } from './testComputer';

export type Pick = <T>(choices: readonly T[]) => T;

/** Picks at random, the same for each seed. */
export function picker(seed: number): Pick {
  let state = seed * 7919;
  return (choices) => {
    state = (state * 48_271) % 2_147_483_647;
    return choices[state % choices.length]!;
  };
}

/** The seeds of a random test. More of them, or others, can be tried with the variables SEEDS and SEED. */
export function seeds(count: number, first = 1): number[] {
  const { SEEDS = count, SEED = first } = process.env;
  return Array.from({ length: Number(SEEDS) }, (_, place) => Number(SEED) + place);
}

const STAGES = [
  'GET */guides',
  'POST */guides',
  'POST */blobs',
  'PUT *',
  'POST */finish',
  'GET */guides/*',
  'GET /storage/*',
];

/**
 * Runs work with the service that meets a fault, an edit on the way or a kill: the client never hears an answer, and
 * a new one starts on the same library.
 */
export async function unsteadily(
  service: CloudStandIn,
  computer: TestComputer,
  pick: Pick,
  edit: () => void,
  work: () => unknown,
): Promise<void> {
  const faults: Fault[] = ['drop', 'drop-answer', 'cut', new Reply(200, ''), new Reply(500), edit, edit];
  service.fault(pick(STAGES), pick(faults));
  const { transport } = testCloud(service);
  let left = pick([1, 2, 3, 4, ...Array(16).fill(Infinity)]);
  computer.start({
    ...transport,
    async request(path, call) {
      const answer = await transport.request(path, call);
      if (--left <= 0) throw new Error('Killed');
      return answer;
    },
  });
  await Promise.resolve(work()).catch(() => {});
  service.clearFaults();
  computer.start();
}
