/** The error boundary of the whole app. After a render error it offers a restart. */

import { Component, type ReactNode } from 'react';
import { Pressable, StatusBar, StyleSheet, Text, View } from 'react-native';
import { BUILT_IN, SCOPE } from '#/base/serverList';
import { t } from '#/i18n/t';
import { escapeToBuiltIn } from '#/net/servers/serverSwitch';
import { appearance } from '#/platform/appearance';
import { appLife } from '#/platform/appLife';
import { colors, fontSize, radius, space } from '#/ui/theme/tokens';

/**
 * When a component below throws while rendering, React calls `getDerivedStateFromError`, renders
 * again with `hasFailed` set, and then calls `componentDidCatch`. Errors in event handlers and
 * promises don't come here. Nothing sets `hasFailed` back, so the way out is one of the crash
 * screen's buttons.
 */
export class RootBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    console.error('app failed to render', error);
    // The error may have come before the app hid the splash. Without this call the crash screen
    // could stay covered until the 5000 ms timer in `Root.tsx` runs out.
    appLife.splash.hide();
  }

  override render() {
    return this.state.hasFailed ? <Crashed /> : this.props.children;
  }
}

/** Uses neither the theme hook nor the control kit, because they may have caused the error. */
function Crashed() {
  const scheme = appearance.scheme();
  // The scheme picks the palette here and the status bar's text below, which must contrast with
  // it: light text on 'dark', dark text otherwise.
  const c = colors[scheme];
  // Going back to the built-in server is offered only when another one is in use. Otherwise the
  // screen has just the title and the restart button.
  const isOnAddedServer = SCOPE !== BUILT_IN;
  return (
    <View role="main" style={[styles.screen, { backgroundColor: c.bg }]}>
      <StatusBar barStyle={scheme === 'dark' ? 'light-content' : 'dark-content'} />
      <View role="alert">
        <Text role="heading" aria-level={1} style={[styles.title, { color: c.fg }]}>
          {t('shared.server.crashTitle')}
        </Text>
      </View>
      {isOnAddedServer && (
        <>
          <Text style={[styles.body, { color: c['fg-2'] }]}>{t('shared.server.crashBody')}</Text>
          <Pressable
            role="button"
            // If the server list can't be saved, this screen stays and the user can try again.
            onPress={() => void escapeToBuiltIn().catch(() => {})}
            style={[styles.button, { backgroundColor: c.accent, borderColor: c.accent }]}
          >
            <Text style={[styles.label, { color: c['accent-fg'] }]}>
              {t('shared.server.crashBuiltIn')}
            </Text>
          </Pressable>
        </>
      )}
      <Pressable
        role="button"
        onPress={() => appLife.reload('screen failed')}
        style={[styles.button, { borderColor: c['line-strong'] }]}
      >
        <Text style={[styles.label, { color: c.fg }]}>{t('shared.server.reload')}</Text>
      </Pressable>
    </View>
  );
}

/**
 * Both buttons have a border of 1, and the filled one draws it in its own fill colour, so the two
 * share one shape. Their heights are minimums, so a label that wraps makes its button taller.
 */
const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.lg,
    padding: space.xl,
  },
  title: { fontSize: fontSize.heading, fontWeight: '600', textAlign: 'center' },
  body: { maxWidth: 360, fontSize: fontSize.input, lineHeight: 22, textAlign: 'center' },
  button: {
    minHeight: 46,
    minWidth: 200,
    marginTop: space.sm,
    paddingHorizontal: space.xl,
    paddingVertical: space.sm,
    borderWidth: 1,
    borderRadius: radius.md,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  label: { fontSize: fontSize.input, fontWeight: '600', textAlign: 'center' },
});
