/** The baseline for scrolling: a list whose rows are plain texts. */
import { createRoot } from 'react-dom/client';
import { FlatList, Text } from 'react-native';
import { longText } from './longTexts';

const ROWS = 1000;
const texts = Array.from({ length: ROWS }, (_, at) => longText(ROWS - at));

createRoot(document.getElementById('root')!).render(
  <FlatList
    data={texts}
    keyExtractor={(text) => text}
    renderItem={({ item }) => <Text style={{ padding: 12, fontSize: 16 }}>{item}</Text>}
    inverted
    windowSize={11}
    maxToRenderPerBatch={10}
  />,
);
