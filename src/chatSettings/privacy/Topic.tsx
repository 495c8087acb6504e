/** One setting of the privacy block: a line above it, its title, its help text and its controls. */
import type { ReactNode } from 'react';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { Divider, Stack } from '#/ui/layout/stacks';

export const Topic = ({
  title,
  help,
  children,
}: {
  title: string;
  help: string;
  children?: ReactNode;
}) => (
  <Stack>
    <Divider />
    <Stack gap="xs">
      <AppText heading={3} size="input" weight="600">
        {title}
      </AppText>
      <Muted>{help}</Muted>
    </Stack>
    {children}
  </Stack>
);
