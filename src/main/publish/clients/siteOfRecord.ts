import { type PublishedRecord, type PublishResult, type PublishTarget, targetLabel } from '@shared/publish';
import { hasStatus, PublishError } from '../http';

/** Host and path, with "/" at the end: sites of one host differ by their path. */
function siteOf(address: string): string {
  if (!URL.canParse(address)) return '';
  const { host, pathname } = new URL(address);
  return `${host.replace(/^www\./, '')}${pathname.replace(/\/*$/, '/')}`;
}

/** What a site tells of one of its pages. */
interface PageThere {
  link?: string;
  title?: string;
  changedAt?: string;
  /** Its address when it was made, which stays when the site gets a new one. */
  firstLink?: string;
}

/** For the clocks of the site and of this computer. */
const SAME_TIME_MS = 5 * 60_000;

/**
 * Page ids are small numbers: on another site the recorded one is somebody else's page. `pageThere` asks the site for
 * its page with the recorded id.
 */
export async function requireSameSite(
  target: PublishTarget,
  record: PublishedRecord,
  site: string,
  pageThere: () => Promise<PageThere>,
): Promise<void> {
  const recorded = record.connection ?? siteOf(record.url);
  if (!recorded || (await isOn(siteOf(site), record, pageThere))) return;
  throw new PublishError(
    `This guide was published to a different ${targetLabel(target)} site (${recorded.replace(/\/$/, '')}) than the one connected now. Publish it as a new page, or enter the site you used before in Settings → Integrations.`,
  );
}

async function isOn(
  site: string,
  { connection, url, title, at }: PublishedRecord,
  pageThere: () => Promise<PageThere>,
): Promise<boolean> {
  if (connection === site) return true;
  if (connection?.includes('/')) {
    const there = await pageThere().catch((error): PageThere => {
      if (hasStatus(error, 401, 403, 404)) return {};
      throw error;
    });
    // A site that gets a new address keeps its pages. Another site may have a page with this id and title, but not one
    // that was made at the old address or last changed when the record was written.
    const made = siteOf(there.firstLink ?? '');
    const isFromThere = made.startsWith(connection) && !made.startsWith(site);
    const isFromThen = Math.abs(Date.parse(there.changedAt ?? '') - Date.parse(at)) < SAME_TIME_MS;
    return there.firstLink === url || (there.title === title && (isFromThere || isFromThen));
  }
  // Older records name the host at most, and only where the page's address has another one.
  const host = site.replace(/\/.*/, '');
  if (connection && connection !== host) return false;
  const page = siteOf(url);
  const isPage = async () => {
    const there = await pageThere();
    // Its address changes with those of the pages above it.
    return siteOf(there.link ?? '') === page || (title !== '' && there.title === title);
  };
  if (connection) return site === `${host}/` || isPage();
  // A draft's address is that of its site, with the page's number.
  if (/[?&](p|page_id)=/.test(url)) return page === site;
  if (!page.startsWith(site)) return false;
  // "example.com/de/setup" may be a page below "de", or one of the site "example.com/de".
  const isDeeper = page.slice(site.length).split('/').length > 2;
  return !isDeeper || isPage();
}

export const withSite = (result: PublishResult, site: string): PublishResult => ({
  ...result,
  connection: siteOf(site),
});
