/** The frame and the title block of a sub-screen for one form or draw. */
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { Page, type PageProps } from '#/ui/frame/Page';
import { Stack } from '#/ui/layout/stacks';
import { useDiscardGuard } from '#/ui/state/discardGuard';
import { useSpaceBack } from './spaceContexts';

/** Takes the back button. With `dirty`, leaving asks before input is discarded. */
export function ItemPage({ dirty, onBack, ...page }: PageProps & { dirty: boolean }) {
  const { requestClose } = useDiscardGuard(dirty, onBack);
  useSpaceBack(() => {
    requestClose();
    return true;
  });
  return <Page {...page} onBack={requestClose} />;
}

export interface ItemTitleProps {
  title: string;
  /** Shown in one muted line. */
  facts?: string[];
  description?: string;
  level?: 1 | 2;
}

export function ItemTitle({ title, facts, description, level = 2 }: ItemTitleProps) {
  return (
    <Stack gap="xs">
      <AppText heading={level} size="display" weight="700">
        {title}
      </AppText>
      {facts && <Muted>{facts.join(' · ')}</Muted>}
      {!!description && (
        <AppText size="input" tone="fg-2" cap="none">
          {description}
        </AppText>
      )}
    </Stack>
  );
}
