import { REVIEW_INTERVALS, reviewStatus } from '@shared/approval/review';
import type { Guide } from '@shared/records';
import { useId } from 'react';
import { useDraft } from '@/components/CommitField';
import { Button } from '@/components/ui/Button';
import { inputClass } from '@/components/ui/inputClass';
import { Select } from '@/components/ui/Select';
import { attempt } from '@/lib/actions';
import { formatDate } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import { markReviewed } from '../markReviewed';

/** Who keeps the guide up to date, and how often it is checked. */
export function ReviewSettings({ guide }: { guide: Guide }) {
  const { id, settings } = guide;
  const { review, sop } = settings;
  const interval = useId();
  const ownerId = useId();
  // Escape closes the dialog, which saves what was typed.
  const { revert: _, ...owner } = useDraft(sop.owner, (text) =>
    api.guides.update(id, { settings: { sop: { owner: text } } }),
  );

  return (
    <section aria-label="Review">
      <h3>Owner and review</h3>
      <p>
        Who keeps this guide up to date (also shown in SOP document info). You’re reminded to check that it
        still matches the app: due guides are marked in the library and listed under “Needs review”.
      </p>
      <div className="guide-settings-review">
        <label htmlFor={interval}>Review</label>
        <Select
          id={interval}
          aria-label="Review how often"
          value={review.everyDays}
          onChange={({ target }) =>
            attempt(() =>
              api.guides.update(id, {
                settings: { review: { ...review, everyDays: Number(target.value) } },
              }),
            )
          }
        >
          {REVIEW_INTERVALS.map(({ days, label }) => (
            <option key={days} value={days}>
              {label}
            </option>
          ))}
        </Select>
        <label htmlFor={ownerId}>Owner</label>
        <input
          id={ownerId}
          type="text"
          aria-label="Guide owner"
          placeholder="Who keeps it up to date"
          className={inputClass}
          {...owner}
        />
      </div>
      <div className="guide-settings-reviewed">
        <span>{useReviewText(guide)}</span>
        <Button onClick={() => markReviewed(guide)}>Mark as reviewed</Button>
      </div>
    </section>
  );
}

function useReviewText(guide: Guide): string {
  const { dateFormat } = useSettings((state) => state.settings.general);
  const date = (iso: string) => formatDate(iso, dateFormat, false);
  const { lastReviewed } = guide.settings.review;
  const { dueAt, due } = reviewStatus(guide);
  const last = lastReviewed ? `Last reviewed ${date(lastReviewed)}` : 'Not reviewed yet';
  return dueAt ? `${last} · ${due ? 'Was due' : 'Next review'} ${date(dueAt)}` : last;
}
