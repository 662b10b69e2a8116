const { LC_ALL, LC_CTYPE, LANG } = process.env;

/**
 * Other programs read texts and file names as the locale says. Sessions without one, such as those of servers and
 * containers, would leave them with English letters only.
 */
export const textEnvironment: NodeJS.ProcessEnv = /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')
  ? {}
  : { LC_ALL: 'C.UTF-8' };
