import { Route, Routes } from 'react-router';
import { lazyNamed } from '@/lib/lazyNamed';
import { LibraryPage } from '../pages/LibraryPage';

// Each page's code is loaded when its route is first shown. Every start shows the library.
const SearchPage = lazyNamed(() => import('../pages/SearchPage'), 'SearchPage');
const SettingsPage = lazyNamed(() => import('../pages/settings/SettingsPage'), 'SettingsPage');
const EditorPage = lazyNamed(() => import('../editor/EditorPage'), 'EditorPage');

/** The page of the current route; any unknown one is the library. */
export function Pages() {
  return (
    <Routes>
      <Route path="/guide/:id" element={<EditorPage />} />
      <Route path="/settings" element={<SettingsPage />} />
      <Route path="/search" element={<SearchPage />} />
      <Route path="*" element={<LibraryPage />} />
    </Routes>
  );
}
