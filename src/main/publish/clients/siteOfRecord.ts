import { type PublishedRecord, type PublishResult, type PublishTarget, targetLabel } from '@shared/publish';
import { PublishError } from '../http';

const hostOf = (address: string) =>
  URL.canParse(address) ? new URL(address).host.replace(/^www\./, '') : '';

/** Page ids are small numbers: on another site the recorded one is somebody else's page. */
export function requireSameSite(target: PublishTarget, record: PublishedRecord, site: string): void {
  const recorded = record.connection ?? hostOf(record.url);
  if (!recorded || recorded === hostOf(site)) return;
  throw new PublishError(
    `This guide was published to a different ${targetLabel(target)} site (${recorded}) than the one connected now. Publish it as a new page, or enter the site you used before in Settings → Integrations.`,
  );
}

/** Some sites link their pages under another host than the one they are reached at. */
export function withSite(result: PublishResult, site: string): PublishResult {
  return hostOf(result.url) === hostOf(site) ? result : { ...result, connection: hostOf(site) };
}
