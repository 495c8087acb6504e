/**
 * Adds native code of our own to Android's `MainActivity`. It mends what no library does:
 * - An activity that the system recreates gets its first intent again, so an old link or share would
 *   come back. A link that arrives before React Native runs would be lost.
 * - React Native stops drawing when the activity pauses, but a call's floating window is paused.
 *
 * The prebuild fails when a new template has no place for these lines.
 */
import { CodeGenerator, withMainActivity } from 'expo/config-plugins.js';

const ADDITIONS = [
  {
    tag: 'own-imports',
    anchor: /^import /,
    offset: 0,
    newSrc: `\
import android.content.Intent
import com.facebook.react.bridge.LifecycleEventListener
import com.facebook.react.uimanager.UIManagerHelper
import com.facebook.react.uimanager.common.UIManagerType`,
  },
  {
    tag: 'own-intent',
    anchor: /^ {2}override fun onCreate\(savedInstanceState: Bundle\?\) \{$/,
    offset: 1,
    newSrc: `\
    val isFromHistory = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isFromHistory) intent = Intent(Intent.ACTION_MAIN)`,
  },
  {
    tag: 'own-lifecycle',
    anchor: /^class MainActivity : ReactActivity\(\) \{$/,
    offset: 1,
    newSrc: `\
  override fun onNewIntent(intent: Intent) {
    super.onNewIntent(intent)
    if (reactHost?.currentReactContext == null) setIntent(intent)
  }
  private fun draw(on: Boolean) {
    val context = reactHost?.currentReactContext ?: return
    val renderer = UIManagerHelper.getUIManager(context, UIManagerType.FABRIC) as? LifecycleEventListener
    if (on) renderer?.onHostResume() else if (context.currentActivity === this) renderer?.onHostPause()
  }
  override fun onStart() { super.onStart(); draw(true) }
  override fun onPause() { super.onPause(); draw(true) }
  override fun onStop() { super.onStop(); draw(false) }`,
  },
];

export const addLines = (src, addition) =>
  CodeGenerator.mergeContents({ src, comment: '//', ...addition }).contents;

export default (config) =>
  withMainActivity(config, (mod) => {
    mod.modResults.contents = ADDITIONS.reduce(addLines, mod.modResults.contents);
    return mod;
  });
