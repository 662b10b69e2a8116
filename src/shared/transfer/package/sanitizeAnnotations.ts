import { type Annotation, isAnnotation } from '../../annotations';
import { isWhole } from '../../annotations/parts';
import { cutText, listOrEmpty } from '../../json';
import { LIMITS } from './limits';
import { isBounded } from './values';

/** Wherever these stand in an annotation, drawing calculates with them. */
const NUMERIC = new Set(
  'x y x1 y1 x2 y2 cx cy width height size tailX tailY radius strokeWidth fontSize opacity zoom bend rotation scale blur number ox oy'.split(
    ' ',
  ),
);

/** With members of these names, an object breaks whoever copies it or reads it as text. */
const FORBIDDEN = new Set(['__proto__', 'constructor', 'prototype', 'toString', 'valueOf']);

/** An annotation is kept whole or not at all. */
export function sanitizeAnnotations(value: unknown): Annotation[] {
  return listOrEmpty(value)
    .slice(0, LIMITS.annotations)
    .filter(isAnnotation)
    .map((annotation) => cleanValue(annotation, 0) as Annotation | undefined)
    .filter((copy) => copy !== undefined)
    .filter((copy) => typeof copy.id === 'string' && isWhole(copy));
}

/** A copy within the limits, or undefined, which JSON never holds, when there can be none. */
function cleanValue(value: unknown, depth: number, key = ''): unknown {
  if (typeof value === 'number' || NUMERIC.has(key)) return isBounded(value) ? value : undefined;
  if (typeof value === 'string') return cutText(value, LIMITS.string);
  if (typeof value !== 'object' || value === null) return value;
  if (depth >= LIMITS.annotationDepth) return undefined;
  if (Array.isArray(value)) {
    if (value.length > LIMITS.annotationItems) return undefined;
    const items = value.map((item) => cleanValue(item, depth + 1));
    return items.includes(undefined) ? undefined : items;
  }
  const members = Object.entries(value)
    .filter(([name]) => !FORBIDDEN.has(name))
    .map(([name, member]) => [name, cleanValue(member, depth + 1, name)] as const);
  return members.some(([, member]) => member === undefined) ? undefined : Object.fromEntries(members);
}
