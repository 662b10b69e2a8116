import type { Ref } from '../bus';
import { ROLE, rolesOf } from '../roles';
import { ancestorsOf, attributesOf, roleOf } from '../tree';
import { base, type Toolkit } from './base';

/** Firefox tells the values that a page offers for a field like a menu. */
const ENTRIES = ['ListItem', 'MenuItem'].flatMap(rolesOf);
/** Firefox tells "AM" and "PM" as a text, and the rest of a date or time as numbers. */
const DATE_PARTS = ['Edit', 'Spinner'].flatMap(rolesOf);
const HIGHEST_DATE = 4;

/** What all browsers have in common. */
export const web: Toolkit = {
  ...base,
  hasPages: true,
  hitTest: 'settles',
  wordIn: (name) => name,
  async wholeField(part, role) {
    if (!DATE_PARTS.includes(role)) return part;
    for await (const above of ancestorsOf(part, HIGHEST_DATE)) if (await isDate(above)) return above;
    return part;
  },
  marks: (role) => ENTRIES.includes(role),
};

/** Firefox tells a field for a time as a mere group. */
const isDate = async (ref: Ref) =>
  (await roleOf(ref)) === ROLE.dateEditor || (await attributesOf(ref))['text-input-type'] === 'time';
