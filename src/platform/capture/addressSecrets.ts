const CREDENTIALS = /(?<=^[a-z][a-z\d+.-]*:\/\/)[^/?#]*@/i;
/** In a window's title a dash and the browser's name follow the last value. */
const SECRET_VALUES =
  /(?<=[?&#](?:pass|pw|pin|[^=&#]*(?:pass(?:w|code|phrase)|pwd|token|secret|api[_-]?key)[^=&#]*)=)(?:(?! [-–—] )[^&#])+/gi;

/**
 * Pages that send a form with their address show in it the password that somebody has just typed. So do the window
 * and the tab of a page without a title.
 */
export const withoutSecrets = (address: string) =>
  address.replace(CREDENTIALS, '').replace(SECRET_VALUES, '');

export const hasSecrets = (address: string) => withoutSecrets(address) !== address;
