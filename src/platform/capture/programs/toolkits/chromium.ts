import type { Toolkit } from './base';
import { web } from './web';

export const chromium: Toolkit = { ...web, hitTest: 'guesses' };
