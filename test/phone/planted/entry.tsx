/** A small app with one button for each mistake that the harness must catch. */
import { registerRootComponent, requireNativeModule } from 'expo';
import { File, Paths } from 'expo-file-system';
import { type ReactNode, useState } from 'react';
import {
  Pressable,
  requireNativeComponent,
  ScrollView,
  Text,
  View,
  type ViewStyle,
} from 'react-native';
import { RowBoundary } from '#/ui/feedback/RowBoundary';

const PackageView = requireNativeComponent<{ onReady(event: { nativeEvent: object }): void }>(
  'PackageView',
);

/** Hides the error, as the app's own error handling would. */
function swallow(work: () => unknown): undefined {
  // Catches only what `work` throws while it runs. A promise that rejects later would get past
  // this, so the case with a promise has a `catch` of its own.
  try {
    work();
  } catch {
    return;
  }
}

/**
 * The cast lets through styles that the type of `View` would reject, such as `whiteSpace`, so that
 * they reach the harness at run time.
 */
const styled = (style: object) => <View style={style as ViewStyle} />;

/**
 * Throws on each render, so a boundary that tries its children again gets the same error.
 */
function Broken(): ReactNode {
  throw new Error('planted in render');
}

/**
 * Each key is both the label of a button and the name that the tests press, so a renamed case must
 * be renamed in `harness.test.ts` too. A case either passes content to `show` or causes its fault
 * directly. What it returns is ignored.
 */
const cases: Record<string, (show: (content: ReactNode) => void) => unknown> = {
  warning: () => console.warn('planted warning'),
  'error in render': (show) => show(<Broken />),
  'error in a row': (show) =>
    show(
      <>
        <RowBoundary item={1} failed={() => <Text>Unreadable row</Text>}>
          <Broken />
        </RowBoundary>
        <Text>Sound row</Text>
      </>,
    ),
  'error in a timer': () => setTimeout(() => JSON.parse('planted')),
  'text outside Text': (show) => show(<View>{[].length && <Text>never</Text>}</View>),
  'unknown style': (show) => show(styled({ whiteSpace: 'nowrap' })),
  'CSS length': (show) => show(styled({ maxWidth: '56rem' })),
  'CSS keyword': (show) => show(styled({ position: 'fixed' })),
  'row without wrapping': (show) =>
    show(
      <View style={{ flexDirection: 'row', flexWrap: 'wrap' }}>
        <Text style={{ flexGrow: 1, flexShrink: 1 }}>Name</Text>
        <Text>Amount</Text>
      </View>,
    ),
  'missing global': () => swallow(() => document.title),
  'missing function': () => swallow(() => [2, 1].toSorted()),
  'missing function in a promise': () =>
    Promise.resolve()
      // @ts-expect-error The phone's type configuration must not offer this either.
      .then(() => new Intl.Segmenter())
      .catch(() => 'swallowed'),
  'Blob from bytes': () => swallow(() => new Blob([new Uint8Array(1)])),
  'Buffer for an Expo module': () =>
    swallow(() => {
      // Adds nothing to `Uint8Array` but a class of its own with this name; the bytes are the
      // same.
      class Buffer extends Uint8Array {}
      new File(Paths.cache, 'planted').write(new Buffer(1));
    }),
  'missing native module': () => swallow(() => requireNativeModule('Unlinked')),

  'restless layout': (show) => show(<Restless />),
  'text without width': (show) =>
    show(
      <View style={{ width: 0 }}>
        <Text>Squeezed</Text>
      </View>,
    ),
  'control outside the window': (show) =>
    show(<Control style={{ position: 'absolute', left: 400 }} />),
  'control at the right edge': (show) =>
    show(<Control style={{ position: 'absolute', top: 100, right: 0 }} />),
  'control under the status bar': (show) => show(<Control style={{ position: 'absolute' }} />),
  'control under the keyboard': (show) => {
    // The button doesn't open the keyboard; the test does that before the press. The control then
    // lies from 600 to 640, counted from the top of the app.
    show(<Control style={{ position: 'absolute', top: 600 }} />);
  },
  'list without height': (show) =>
    show(
      <View style={{ height: 0 }}>
        <ScrollView>
          <Text>Row</Text>
        </ScrollView>
      </View>,
    ),

  'lazy import': async (show) => show(<Text>{(await import('./lazy')).greeting}</Text>),
  'package view': (show) =>
    show(
      <PackageView
        onReady={({ nativeEvent }) => show(<Text>{JSON.stringify(nativeEvent)}</Text>)}
      />,
    ),
};

/** Grows by its own answer to each layout. */
function Restless() {
  // Height 1 is laid out and answered with 2, which causes another layout and gives 3, and so on
  // without end.
  const [height, setHeight] = useState(1);
  return <View style={{ height }} onLayout={() => setHeight(height + 1)} />;
}

/**
 * The given style comes last, so it could replace the size of 40 by 40. With `left: 400` the
 * control reaches from 400 to 440. The tests find it in messages and on the screen by its label
 * "Lost".
 */
const Control = ({ style }: { style: ViewStyle }) => (
  <Pressable aria-label="Lost" onPress={() => {}} style={[{ width: 40, height: 40 }, style]} />
);

/**
 * The chosen content is rendered below the buttons, and each `show` replaces the one before. An
 * error thrown while rendering it therefore happens inside `Planted`, with no boundary around it
 * unless the case brings one.
 */
function Planted() {
  const [content, setContent] = useState<ReactNode>();
  return (
    <View>
      {Object.entries(cases).map(([name, run]) => (
        <Pressable key={name} aria-label={name} onPress={() => run(setContent)} />
      ))}
      {content}
    </View>
  );
}

registerRootComponent(Planted);
