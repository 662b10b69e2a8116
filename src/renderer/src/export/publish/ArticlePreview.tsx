import { ninjaArticlePreview, toNinjaOne } from '@shared/publish/ninjaArticle';
import { pictureName } from '@shared/publish/pieces';
import { useMemo, useState } from 'react';
import { Select } from '@/components/ui/Select';
import { UpdatingBadge } from '@/components/ui/UpdatingBadge';
import type { ExportBuild } from '../pipeline';
import { PreviewFrame } from '../preview/PreviewFrame';
import { type ScreenChoice, ScreenSelect } from '../preview/ScreenSelect';
import type { PublishPreview } from './PublishDialog';
import '../preview/documentPreview.css';

interface ArticlePreviewProps extends ScreenChoice {
  build: ExportBuild | null;
  article: PublishPreview;
  /** Whether the instance keeps pictures in articles. */
  images: boolean;
  building: boolean;
  error: string | null;
}

/** The HTML that would be published as a NinjaOne article. */
export function ArticlePreview(props: ArticlePreviewProps) {
  const { build, article, images, building, error, screen, onScreenChange } = props;
  const [theme, setTheme] = useState('light');
  const html = useMemo(() => {
    if (!build) return null;
    const { doc, embedPictures } = build;
    const pictures = images ? doc.steps.flatMap(({ image }) => image ?? []) : [];
    return embedPictures((imageSrc) => {
      const sources = new Map(pictures.map((image) => [pictureName(image), imageSrc(image)]));
      const body = toNinjaOne(doc, (name) => sources.get(name) ?? '', article);
      return ninjaArticlePreview(body, build.fill(article.title) || doc.title, theme);
    });
  }, [build, article, images, theme]);

  return (
    <div className="document-preview">
      <div className="document-preview-tools">
        <ScreenSelect screen={screen} onScreenChange={onScreenChange} />
        <span>NinjaOne theme</span>
        <Select
          aria-label="Article preview theme"
          className="document-preview-device"
          value={theme}
          onChange={({ target }) => setTheme(target.value)}
        >
          <option value="light">Light</option>
          <option value="dark">Dark</option>
        </Select>
      </div>
      {error && (
        <p role="alert" className="document-preview-error">
          {error}
        </p>
      )}
      {html && <PreviewFrame html={html} scripts={false} width={screen || undefined} />}
      {building && (
        <div className="document-preview-updating">
          <UpdatingBadge />
        </div>
      )}
    </div>
  );
}
