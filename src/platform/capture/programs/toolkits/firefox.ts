import type { Toolkit } from './base';
import { web } from './web';

export const firefox: Toolkit = { ...web, hasTextParts: false };
