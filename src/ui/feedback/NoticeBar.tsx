/** A notice of one or two sentences that stays until the user closes it. */

import { aboveList } from '#/ui/frame/listLayout';
import { Notice } from './Notice';

export interface NoticeBarProps {
  text: string;
  onDismiss(): void;
}

export function NoticeBar({ text, onDismiss }: NoticeBarProps) {
  return (
    <Notice role="alert" onDismiss={onDismiss} style={aboveList}>
      {text}
    </Notice>
  );
}
