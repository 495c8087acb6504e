/** Placeholder rows for the first load of the chat list. */

import { View } from 'react-native';
import { Skeleton, SkeletonBlock } from '#/ui/feedback/Skeleton';
import { AVATAR_SIZE, rowStyles, useRowHeight } from '#/ui/frame/listLayout';
import { AVATAR_CORNER } from '#/ui/pictures/Avatar';
import { space } from '#/ui/theme/tokens';

/** Widths of the name and of the line below it, in percent. */
const ROWS = [
  [38, 72],
  [52, 60],
  [30, 80],
  [44, 54],
  [34, 68],
  [48, 40],
] as const;

export function ListSkeleton({ label }: { label: string }) {
  const height = useRowHeight();
  return (
    <Skeleton label={label}>
      {ROWS.map(([name, line]) => (
        <View key={name} style={[rowStyles.row, { height }]}>
          <SkeletonBlock
            width={AVATAR_SIZE}
            height={AVATAR_SIZE}
            corner={AVATAR_SIZE * AVATAR_CORNER}
          />
          <View style={[rowStyles.texts, { gap: space.sm }]}>
            <SkeletonBlock width={`${name}%`} />
            <SkeletonBlock width={`${line}%`} />
          </View>
        </View>
      ))}
    </Skeleton>
  );
}
