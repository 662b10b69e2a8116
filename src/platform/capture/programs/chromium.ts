import { base, type Toolkit } from './base';

export const chromium: Toolkit = { ...base, hasRows: true, canSearch: true };
