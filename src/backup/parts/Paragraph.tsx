import { AppText, type AppTextProps } from '#/ui/controls/AppText';

/** The explanation at the top of a sheet. */
export const Paragraph = (props: AppTextProps) => <AppText tone="fg-2" cap="none" {...props} />;
