const PREFIX = 'VANTORELLE_';
const USER_DATA = 'VANTORELLE_USER_DATA';

/** Installed copies know only the variable that names the user-data folder: the others serve development. */
export function dropDevelopmentVariables(env: NodeJS.ProcessEnv): void {
  for (const name of Object.keys(env)) {
    if (name.startsWith(PREFIX) && name !== USER_DATA) delete env[name];
  }
}
