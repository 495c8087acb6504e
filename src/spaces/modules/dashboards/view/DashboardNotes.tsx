/** Says why a dashboard shows less than its module holds. */
import { useT } from '#/i18n/t';
import type { DashboardData } from '#/spaces/modules/dashboards/shownDashboard';
import { Muted } from '#/ui/controls/texts';

/**
 * The two notes are independent, so both can show at once. The second needs blocks that exist but
 * are all hidden; a dashboard without blocks gets no note here.
 */
export function DashboardNotes({ data: { undated, hasBlocks, blocks } }: { data: DashboardData }) {
  const t = useT();
  return (
    <>
      {undated > 0 && <Muted>{t('shared.modules.missingDates', { count: undated })}</Muted>}
      {hasBlocks && blocks.length === 0 && <Muted>{t('shared.modules.layoutAllHidden')}</Muted>}
    </>
  );
}
