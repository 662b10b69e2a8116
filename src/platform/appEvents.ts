import { Emitter } from './emitter';
import type { AppEvents } from './types';

/** What `app.on` hears; the page engine reports its part of the events here too. */
export const appEvents = new Emitter<AppEvents>();
