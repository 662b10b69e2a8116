import { type ComponentType, lazy, Suspense } from 'react';
import { Route, Routes } from 'react-router';
import { LibraryPage } from '../pages/LibraryPage';

/**
 * Each page's code is loaded when its route is first shown. The library comes with the frame: every start shows
 * it, and React holds back a suspended page for 300 ms.
 */
const found = import.meta.glob<Record<string, ComponentType>>([
  '../pages/SearchPage.tsx',
  '../pages/settings/SettingsPage.tsx',
  '../editor/EditorPage.tsx',
]);

function page(folder: string, name: string): ComponentType {
  const load = found[`${folder}/${name}.tsx`];
  if (!load) return () => null;
  return lazy(async () => ({ default: (await load())[name] as ComponentType }));
}

const SearchPage = page('../pages', 'SearchPage');
const SettingsPage = page('../pages/settings', 'SettingsPage');
const EditorPage = page('../editor', 'EditorPage');

/** The page of the current route; any unknown one is the library. */
export function Pages() {
  return (
    <Suspense>
      <Routes>
        <Route path="/guide/:id" element={<EditorPage />} />
        <Route path="/settings" element={<SettingsPage />} />
        <Route path="/search" element={<SearchPage />} />
        <Route path="*" element={<LibraryPage />} />
      </Routes>
    </Suspense>
  );
}
