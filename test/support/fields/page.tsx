import '../texts/noCore';
import { LucideProvider } from 'lucide-react';
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { CommitInput, CommitLine, CommitTextarea } from '@/components/CommitField';
import { RichText } from '@/components/richText/RichText';
import { keepTextHistories } from '@/frame/textHistory';

keepTextHistories();

/** Each saves itself, as in a guide. */
function Fields() {
  const [texts, setTexts] = useState(['First', 'Second', 'Third', 'Fourth', '<p>Fifth</p>']);
  const field = (place: number) => ({
    value: texts[place]!,
    onCommit: (text: string) => setTexts((now) => now.with(place, text.trim())),
  });
  return (
    <>
      <CommitLine aria-label="Title 1" {...field(0)} />
      <CommitLine aria-label="Title 2" {...field(1)} />
      <CommitInput aria-label="Name" {...field(2)} />
      <CommitTextarea aria-label="Notes" {...field(3)} />
      <RichText ariaLabel="Description" {...field(4)} />
      <button type="button">Elsewhere</button>
    </>
  );
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <LucideProvider>
    <Fields />
  </LucideProvider>,
);
