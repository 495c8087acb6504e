/** Says that the chats are sample data, and offers to leave the demo. */

import { useT } from '#/i18n/t';
import { Notice } from '#/ui/feedback/Notice';
import { aboveList } from '#/ui/frame/listLayout';

export function DemoBar({ onExit }: { onExit(): void }) {
  const t = useT();
  return (
    <Notice action={{ label: t('mob.demo.exit'), onPress: onExit }} style={aboveList}>
      {t('mob.demo.bar')}
    </Notice>
  );
}
