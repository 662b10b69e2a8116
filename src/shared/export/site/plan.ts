import { slug } from '../imageNames';

export interface PlanInput {
  id: string;
  /** With its placeholders filled. */
  title: string;
  /** What the address is made from: a date that is filled in must not change it. */
  storedTitle: string;
  folderPath: string[];
  createdAt: string;
  /** The change date as the person writes dates. */
  updated: string;
}

export interface SiteGuide extends PlanInput {
  slug: string;
  /** From the site's root. */
  url: string;
}

export interface SiteCategory {
  slug: string;
  /** Folder titles from the scope down to this folder. */
  path: string[];
  title: string;
  url: string;
  guides: SiteGuide[];
  children: SiteCategory[];
}

export interface SitePlan {
  /** In the order given: the most recently changed first. */
  guides: SiteGuide[];
  categories: SiteCategory[];
  /** Guides outside any category. */
  rootGuides: SiteGuide[];
}

const SLUG_LENGTH = 60;

const OWN_LENGTH = 8;

/** An empty or taken name gets the first letters of what is only its own, so that it never passes to another page. */
function unique(taken: Set<string>, base: string, own: string): string {
  const names = [base, `${base || 'page'}-${own.slice(0, OWN_LENGTH)}`, `${base || 'page'}-${own}`];
  const name = names.find((each) => each && !taken.has(each))!;
  taken.add(name);
  return name;
}

/** FNV-1a, 32 bits. */
function digest(text: string): string {
  let hash = 0x811c9dc5;
  for (const sign of text) hash = Math.imul(hash ^ sign.codePointAt(0)!, 0x01000193);
  return (hash >>> 0).toString(16).padStart(8, '0');
}

const pathKey = (path: readonly string[]) => path.join('\0');
const byTitle = (a: { title: string }, b: { title: string }) => a.title.localeCompare(b.title);

/** Gives every guide its address and sorts the guides into a tree of categories. */
export function planSite(inputs: readonly PlanInput[]): SitePlan {
  const guideSlugs = new Set<string>();
  // The order of the inputs changes with every edit.
  const byAge = inputs.toSorted((a, b) => a.createdAt.localeCompare(b.createdAt) || a.id.localeCompare(b.id));
  const names = new Map(
    byAge.map(({ id, storedTitle }) => [id, unique(guideSlugs, slug(storedTitle, SLUG_LENGTH), slug(id))]),
  );
  const guides = inputs.map((input) => {
    const name = names.get(input.id)!;
    return { ...input, slug: name, url: `guides/${name}.html` };
  });

  const top: Pick<SiteCategory, 'guides' | 'children'> = { guides: [], children: [] };
  const categories = new Map<string, SiteCategory>();
  const categorySlugs = new Set<string>();
  function holderOf(path: string[]): typeof top {
    if (path.length === 0) return top;
    const known = categories.get(pathKey(path));
    if (known) return known;
    const name = unique(categorySlugs, slug(path.join(' '), SLUG_LENGTH), digest(pathKey(path)));
    const url = `categories/${name}.html`;
    const category = { slug: name, path, title: path.at(-1)!, url, guides: [], children: [] };
    categories.set(pathKey(path), category);
    holderOf(path.slice(0, -1)).children.push(category);
    return category;
  }
  for (const { folderPath } of byAge) holderOf(folderPath);
  for (const guide of guides) holderOf(guide.folderPath).guides.push(guide);
  for (const holder of [top, ...categories.values()]) {
    holder.guides.sort(byTitle);
    holder.children.sort(byTitle);
  }
  return { guides, categories: top.children, rootGuides: top.guides };
}

/** Depth first, each category before those below it. */
export function allCategories(categories: readonly SiteCategory[]): SiteCategory[] {
  return categories.flatMap((category) => [category, ...allCategories(category.children)]);
}

export function readingOrder(
  categories: readonly SiteCategory[],
  rootGuides: readonly SiteGuide[],
): SiteGuide[] {
  return [...allCategories(categories).flatMap(({ guides }) => guides), ...rootGuides];
}

/** Includes the guides of all categories below it. */
export const countGuides = (category: SiteCategory) => readingOrder([category], []).length;

export function findCategory(list: readonly SiteCategory[], path: readonly string[]): SiteCategory | null {
  return allCategories(list).find((category) => pathKey(category.path) === pathKey(path)) ?? null;
}
