import { type ComponentType, lazy, Suspense } from 'react';
import { Route, Routes } from 'react-router';

/** Each page's code is loaded when its route is first shown. */
const found = import.meta.glob<Record<string, ComponentType>>([
  '../pages/LibraryPage.tsx',
  '../pages/SearchPage.tsx',
  '../pages/settings/SettingsPage.tsx',
  '../editor/EditorPage.tsx',
]);

function page(folder: string, name: string): ComponentType {
  const load = found[`${folder}/${name}.tsx`];
  if (!load) return () => null;
  return lazy(async () => ({ default: (await load())[name] as ComponentType }));
}

const LibraryPage = page('../pages', 'LibraryPage');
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
