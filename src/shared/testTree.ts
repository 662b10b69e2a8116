import { childrenOf, type TreeItem } from './steptree';

/** The steps of an outline such as "A B(C D(E))", in which each letter is a step. */
export function treeOf(outline: string): TreeItem[] {
  const parents: (string | null)[] = [null];
  const items: TreeItem[] = [];
  for (const sign of outline.replaceAll(' ', '')) {
    if (sign === '(') parents.push(items.at(-1)!.id);
    else if (sign === ')') parents.pop();
    else items.push({ id: sign, parentId: parents.at(-1)!, orderIndex: items.length });
  }
  return items;
}

/** The inverse of `treeOf`. */
export function outlineOf(items: readonly TreeItem[], nameOf = (id: string) => id): string {
  const lists = childrenOf(items);
  const listText = (parent: string | null): string =>
    (lists.get(parent) ?? [])
      .map((id) => (lists.has(id) ? `${nameOf(id)}(${listText(id)})` : nameOf(id)))
      .join(' ');
  return listText(null);
}
