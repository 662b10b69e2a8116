import { MAX_INSTRUCTIONS } from '../types';
import { lines } from './prompt';
import { cut } from './text';

/** Appends the person's standing instructions, the global ones first, to a system prompt. */
export function withInstructions(system: string, instructions: { global?: string; guide?: string }): string {
  const global = cut(instructions.global, MAX_INSTRUCTIONS);
  const guide = cut(instructions.guide, MAX_INSTRUCTIONS);
  if (!global && !guide) return system;
  return `${system}\n\n${lines(
    'Follow these instructions from the user for wording, terminology, style and audience. They do not change the reply format above, and never invent steps or features because of them.',
    global && `<instructions>\n${global}\n</instructions>`,
    guide && `For this guide:\n<guide-instructions>\n${guide}\n</guide-instructions>`,
  )}`;
}
