import { accountUrl } from '@shared/cloud';

const website = accountUrl();

/** The account website's page of help centers and tokens, when an address is built in. */
export const sitesPage = website && `${website}/sites`;

export const withoutScheme = (url: string) => url.replace(/^https?:\/\//, '');
