import { useRef } from 'react';
import type { ScrollView } from 'react-native';

/** For a sideways scroller whose content begins at the right: shows that end first. */
export function useRightEnd(rtl = false) {
  const ref = useRef<ScrollView>(null);
  const shownWidth = useRef(0);
  function onContentSizeChange(width: number) {
    // The height changes too, when the keyboard opens, and must not move what the user looks at.
    if (width !== shownWidth.current) ref.current?.scrollToEnd({ animated: false });
    shownWidth.current = width;
  }
  return { ref, onContentSizeChange: rtl ? onContentSizeChange : undefined };
}
