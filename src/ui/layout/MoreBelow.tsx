/** The fade at the lower edge of a scroll area that tells that there is more below. */
import { useId, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { LinearGradient, Rect, Stop } from 'react-native-svg';
import { Defs } from '#/ui/pictures/Defs';
import { useTheme } from '#/ui/theme/theme';

/** The fade is hidden when at most this much content is below the visible part. */
const SLACK = 12;

export interface MoreBelowState {
  more: boolean;
  view(height: number): void;
  content(height: number): void;
  scrolled(offset: number): void;
}

/**
 * A view height of 0 counts as not measured yet, so no fade flashes up before the first layout.
 */
export const hasMoreBelow = (y: number, view: number, content: number): boolean =>
  view > 0 && content - (y + view) > SLACK;

export function useMoreBelow(): MoreBelowState {
  const [more, setMore] = useState(false);
  // The initializer runs once, so the three functions stay the same and share one `area` across
  // renders.
  const [operations] = useState(() => {
    let area = { y: 0, view: 0, content: 0 };
    // Heights and offset may arrive in any order: each report replaces its own value, and the
    // result is worked out from all three. Scrolling sets the same boolean again until the limit
    // is crossed, so it causes hardly any renders.
    const put = (change: Partial<typeof area>) => {
      area = { ...area, ...change };
      setMore(hasMoreBelow(area.y, area.view, area.content));
    };
    return {
      view: (height: number) => put({ view: height }),
      content: (height: number) => put({ content: height }),
      scrolled: (offset: number) => put({ y: offset }),
    };
  });
  return { more, ...operations };
}

/**
 * Lies over the bottom of its parent and lets touches through, so it belongs after the scroll
 * view, not inside it.
 */
export function MoreBelow({ show }: { show: boolean }) {
  const { c } = useTheme();
  // React's ids can contain characters such as colons, which could break the `url(#...)` reference
  // below.
  const id = useId().replace(/[^a-zA-Z0-9]/g, '');
  if (!show) return null;
  return (
    <View pointerEvents="none" style={styles.fade}>
      <Svg width="100%" height="100%" aria-hidden>
        <Defs>
          <LinearGradient id={id} x1="0" y1="0" x2="0" y2="1">
            <Stop offset="0" stopColor={c.surface} stopOpacity={0} />
            <Stop offset="1" stopColor={c.surface} stopOpacity={1} />
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${id})`} />
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  fade: { position: 'absolute', left: 0, right: 0, bottom: 0, height: 36 },
});
