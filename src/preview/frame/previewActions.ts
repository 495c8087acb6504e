/** The rows of the preview's menu. */
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { tableText } from '#/model/tables/tableView';
import { copyText } from '#/preview/copyText';
import type { Choose } from '#/preview/previewState';
import type { PreviewContent } from '#/preview/usePreviewContent';
import type { IconName } from '#/ui/controls/Icon';

/** What the caller can do with the file. A missing one hides its controls. */
export interface FileActions {
  onSave?(): void;
  onOpen?(): void;
  onShare?(): void;
  onForward?(): void;
}

export interface PreviewAction {
  label: string;
  icon: IconName;
  onPress(): void;
  /** Present on rows that switch something. */
  on?: boolean;
}

/** A table is copied as it is listed: searched and sorted. */
const viewText = ({ table, listed, shownText }: PreviewContent) =>
  table ? tableText([...table.rows.slice(0, (table.top ?? 0) + 1), ...listed]) : shownText;

/** Without `exits` the content is protected, and only the view's own switches are offered. */
export function previewActions(
  content: PreviewContent,
  choose: Choose,
  exits: FileActions | undefined,
): PreviewAction[] {
  const { status } = content.load;
  const { view, zoom, wrap } = content.state;
  const row = (key: TextKey, icon: IconName, onPress?: false | (() => void), on?: boolean) =>
    onPress ? [{ label: t(key), icon, onPress, on }] : [];
  const canCopy = status === 'ready' && exits !== undefined;
  const canWrap = status === 'ready' && (view === 'pretty' || view === 'raw');
  const switchZoom = () => choose({ zoom: zoom === 1 ? 2 : 1 });
  return [
    ...row('shared.preview.copy', 'copy', canCopy && (() => copyText(viewText(content)))),
    ...row('shared.msg.save', 'download', exits?.onSave),
    ...row('shared.preview.share', 'share', exits?.onShare),
    ...row('shared.msg.forward', 'forward', exits?.onForward),
    ...row('shared.preview.other', 'external', exits?.onOpen),
    ...row('shared.preview.zoom2x', 'expand', status === 'pdf' && switchZoom, zoom === 2),
    ...row('shared.preview.wrap', 'textSize', canWrap && (() => choose({ wrap: !wrap })), wrap),
  ];
}
