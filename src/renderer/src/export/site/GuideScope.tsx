import { type ScopedGuide, siteTitle } from '@shared/site/siteGuides';
import type { SiteScope } from '@shared/site/siteScope';
import { EyeOff } from 'lucide-react';
import { Choice } from '@/components/ui/Choice';
import { Notice } from '@/components/ui/Notice';
import { LinkButton } from '@/components/ui/TextLink';
import { plural } from '@/lib/format';
import { sameScope } from './rememberedScope';
import type { ScopeChoice } from './useScopeChoice';

const LISTED = 200;
const NAMED = 3;

export function GuideScope({ choice, hosted }: { choice: ScopeChoice; hosted: boolean }) {
  const { scope, included, keptOff, folderTitle, ticked, remembered, choose } = choice;
  const options: { value: SiteScope['kind']; label: string }[] = [
    { value: 'library', label: 'Whole library' },
  ];
  if (folderTitle !== undefined) options.push({ value: 'folder', label: `Folder “${folderTitle}”` });
  if (ticked > 0) options.push({ value: 'guides', label: plural(ticked, 'selected guide') });
  return (
    <div className="site-row">
      <span className="site-label">Guides</span>
      <div className="site-scope">
        <Choice
          label="Guides to include"
          value={scope.kind}
          options={options}
          onChange={(kind) => choose({ kind })}
        />
        {hosted && remembered && (
          <p className="site-note">
            {sameScope(remembered.scope, scope) ? (
              `Same as last time for this help center: ${remembered.label}.`
            ) : (
              <>
                Last published to this help center from {remembered.label}.{' '}
                <LinkButton onClick={() => choose(remembered.scope)}>Use that again</LinkButton>
              </>
            )}
          </p>
        )}
        <p className="site-note">
          {plural(included.length, 'guide')} will go on the website. Folders become topics; skipped steps and
          the trash are left out.
        </p>
        {included.length > 0 && <GuideList guides={included} />}
        {keptOff.length > 0 && (
          <Notice tone="warning" role="status" icon={<EyeOff aria-hidden="true" size={14} />}>
            {keptOffText(keptOff, 'left out')}
          </Notice>
        )}
      </div>
    </div>
  );
}

function GuideList({ guides }: { guides: ScopedGuide[] }) {
  return (
    <details className="site-guides">
      <summary>See which guides</summary>
      <ul aria-label="Guides that will be published">
        {guides.slice(0, LISTED).map(({ guide, folderPath }) => (
          <li key={guide.id}>
            <span className="site-guide-path">{folderPath.map((title) => `${title} / `).join('')}</span>
            {siteTitle(guide)}
          </li>
        ))}
        {guides.length > LISTED && <li>…and {guides.length - LISTED} more</li>}
      </ul>
    </details>
  );
}

/** What happens to guides that are to stay off websites. */
export function keptOffText(guides: ScopedGuide[], fate: string): string {
  const names = guides.slice(0, NAMED).map(({ guide }) => `“${siteTitle(guide)}”`);
  if (guides.length > NAMED) names.push(`and ${guides.length - NAMED} more`);
  const verb = guides.length === 1 ? 'is' : 'are';
  return `${plural(guides.length, 'guide')} marked Keep off websites ${verb} ${fate}: ${names.join(', ')}.`;
}
