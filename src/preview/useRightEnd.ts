import { useRef } from 'react';
import type { ScrollView } from 'react-native';

/** For a sideways scroller whose content begins at the right: shows that end first. */
export function useRightEnd(rtl = false) {
  const ref = useRef<ScrollView>(null);
  const showRightEnd = () => ref.current?.scrollToEnd({ animated: false });
  return { ref, onContentSizeChange: rtl ? showRightEnd : undefined };
}
