/** Reads the policy when a page opens, and shows that page's sections once there is one. */
import { type ReactNode, useEffect } from 'react';
import { isAbortError } from '#/base/errors';
import { useStore } from '#/base/store';
import { t } from '#/i18n/t';
import { saveFailedText } from '#/model/chats/saveFailedText';
import type { PrivacyPolicy } from '#/net/types';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Skeleton, SkeletonBlock } from '#/ui/feedback/Skeleton';
import { Stack } from '#/ui/layout/stacks';
import { Alert } from '#/ui/overlays/dialogs';
import type { Policy } from './policy';

export interface SectionProps {
  shown: PrivacyPolicy;
  /** Reports its own failure. */
  save(change: PrivacyPolicy): void;
}

export interface PolicySectionsProps {
  policy: Policy;
  /** The number of placeholders while it loads. */
  count: number;
  children(props: SectionProps): ReactNode;
}

/**
 * An abort means the account has ended while the save was waiting, so there is nobody to tell.
 */
function alertNotSaved(error: unknown) {
  if (!isAbortError(error)) Alert.alert(t('mob.sheet.failedSave'), saveFailedText(error));
}

export function PolicySections({ policy, count, children }: PolicySectionsProps) {
  const { shown, hasFailed } = useStore(policy.state);
  // `void` makes the effect return undefined; React would take a returned promise for a cleanup
  // function. A failed read needs no catch, as `loadPolicy` records it in the state.
  useEffect(() => void policy.loadPolicy(), [policy]);
  // `savePolicy` rejects on failure, and this is where that ends, so the sections can call `save`
  // without waiting or catching.
  const save = (change: PrivacyPolicy) => void policy.savePolicy(change).catch(alertNotSaved);
  // Tested before `hasFailed`, so a later read that fails leaves the sections in place. The error
  // view appears only when there has been no policy at all.
  if (shown) return children({ shown, save });
  return hasFailed ? (
    <LoadFailed onRetry={policy.loadPolicy} />
  ) : (
    <SectionsSkeleton count={count} />
  );
}

/**
 * A count of 2 gives the keys 0 and 1, one block for each.
 */
function SectionsSkeleton({ count }: { count: number }) {
  return (
    <Skeleton>
      <Stack gap="xl">
        {[...Array(count).keys()].map((section) => (
          <Stack key={section} gap="sm">
            <SkeletonBlock width="35%" />
            <SkeletonBlock width="80%" />
            <SkeletonBlock height={92} />
          </Stack>
        ))}
      </Stack>
    </Skeleton>
  );
}
