/**
 * The baseline for screens: a list whose rows are plain texts, and a button that hides and shows
 * it. `?atOnce=` tells how many rows it renders before any are scrolled into view.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { FlatList, Pressable, Text } from 'react-native';
import { longText } from './longTexts';

const ROWS = 1000;
const texts = Array.from({ length: ROWS }, (_, at) => longText(ROWS - at));
const atOnce = Number(new URLSearchParams(location.search).get('atOnce'));

function PlainTexts() {
  const [isShown, setShown] = useState(true);
  return (
    <>
      <Pressable role="button" onPress={() => setShown(!isShown)}>
        <Text>Plain texts</Text>
      </Pressable>
      {isShown && (
        <FlatList
          data={texts}
          keyExtractor={(text) => text}
          renderItem={({ item }) => <Text style={{ padding: 12, fontSize: 16 }}>{item}</Text>}
          inverted
          initialNumToRender={atOnce}
          windowSize={11}
          maxToRenderPerBatch={10}
        />
      )}
    </>
  );
}

createRoot(document.getElementById('root')!).render(<PlainTexts />);
