import type { PublishTarget } from '@shared/publish';
import confluence from '@/assets/brands/confluence.svg';
import ninjaone from '@/assets/brands/ninjaone.svg';
import notion from '@/assets/brands/notion.svg';
import wordpress from '@/assets/brands/wordpress.svg';
import './integrationIcon.css';

/** A `tile` fills its square; any other mark gets a frame. */
export const INTEGRATION_INFO: Record<PublishTarget, { logo: string; tile: boolean; category: string }> = {
  ninjaone: { logo: ninjaone, tile: true, category: 'IT documentation' },
  notion: { logo: notion, tile: false, category: 'Notes & wiki' },
  confluence: { logo: confluence, tile: true, category: 'Team wiki' },
  wordpress: { logo: wordpress, tile: false, category: 'Website' },
};

export function IntegrationIcon({
  target,
  size = 'md',
}: {
  target: PublishTarget;
  size?: 'sm' | 'md' | 'lg';
}) {
  const { logo, tile } = INTEGRATION_INFO[target];
  const className = `integration-icon integration-icon-${size} ${tile ? '' : 'integration-icon-framed'}`;
  return <img src={logo} alt="" draggable={false} className={className} />;
}
