/** The sentence about the terms that signing in accepts, with links to them. */

import { StyleSheet } from 'react-native';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { consentParts, legalUrls } from '#/ui/links/legalLinks';
import { openPage } from '#/ui/links/links';
import { space } from '#/ui/theme/tokens';

const LABELS = { terms: 'web.onb.set.about.tos', privacy: 'web.onb.set.about.privacy' } as const;

export function ConsentLine() {
  const t = useT();
  const pages = legalUrls(useLocale());
  // The placeholders are kept in the text, so that each language decides where its links go.
  const sentence = t('web.onb.welcome.terms', { terms: '{terms}', privacy: '{privacy}' });
  return (
    <AppText size="meta" tone="fg-3" cap="none" style={styles.line}>
      {consentParts(sentence).map((part) =>
        'text' in part ? (
          part.text
        ) : (
          <AppText
            key={part.link}
            role="link"
            size="meta"
            tone="accent"
            weight="500"
            cap="none"
            // Nothing is lost when no browser opens: the page can be read on the web site.
            onPress={() => void openPage(pages[part.link]).catch(() => {})}
          >
            {t(LABELS[part.link])}
          </AppText>
        ),
      )}
    </AppText>
  );
}

const styles = StyleSheet.create({
  line: { marginTop: space.lg, textAlign: 'center' },
});
