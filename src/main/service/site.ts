import type { ServedApi } from '@shared/api';
import type { ExportIo } from '../export/exportIo';
import type { SiteWriter } from '../site';

/** `hostedDir` holds the websites that go to the online service. */
export function siteOperations(sites: SiteWriter, io: ExportIo, hostedDir: string): ServedApi['site'] {
  return {
    begin(folder, name) {
      io.assertTarget(folder);
      return sites.begin(folder, name);
    },
    beginHosted: (name) => sites.beginEmpty(hostedDir, name).token,
    write: (token, files) => sites.write(token, files),
    finish: (token, info) => sites.finish(token, info).index,
    cancel: (token) => sites.cancel(token),
  };
}
