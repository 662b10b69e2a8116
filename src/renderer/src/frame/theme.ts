import type { AppSettings } from '@shared/settings';

type Theme = AppSettings['general']['theme'];

/** Keeps the page's `data-theme` true to the person's choice and the system's preference. */
export function followTheme(): void {
  const dark = window.matchMedia('(prefers-color-scheme: dark)');
  let theme: Theme = 'system';
  const apply = () => {
    const isDark = theme === 'dark' || (theme === 'system' && dark.matches);
    document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
  };
  const take = (settings: AppSettings) => {
    theme = settings.general.theme;
    apply();
  };
  dark.addEventListener('change', apply);
  api.settings
    .get()
    .then(take)
    .catch((error) => console.error('[renderer] Theme settings unavailable', error));
  api.on('settings-changed', take);
  apply();
}
