/** Before a code or password is typed, warns that an added server is only as safe as its operator. */

import { StyleSheet, View } from 'react-native';
import { SERVER } from '#/base/serverList';
import { useT } from '#/i18n/t';
import { serverHost } from '#/net/servers/serverAddress';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Card } from '#/ui/layout/Card';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

export interface ServerWarningProps {
  /** What the user is about to type. `link` is the code that adds a number or an address. */
  about: 'code' | 'password' | 'link';
}

export function ServerWarning({ about }: ServerWarningProps) {
  const t = useT();
  const { c } = useTheme();
  if (!SERVER) return null;
  const secret = about === 'password' ? 'shared.server.selfPassword' : 'shared.server.selfCode';
  return (
    <Card style={styles.box}>
      <View style={styles.row}>
        <Icon name="info" size={18} color={c.accent} />
        <AppText weight="600" style={styles.text}>
          {t('shared.server.selfTitle', { host: serverHost(SERVER.url) })}
        </AppText>
      </View>
      <AppText size="small" tone="fg-2">
        {t('shared.server.selfIntro')}
      </AppText>
      {(['shared.server.selfData', 'shared.server.selfTrust', secret] as const).map((key) => (
        <View key={key} style={styles.row}>
          <AppText size="small" tone="fg-3" aria-hidden>
            •
          </AppText>
          <AppText size="small" tone="fg-2" style={styles.text}>
            {t(key)}
          </AppText>
        </View>
      ))}
    </Card>
  );
}

const styles = StyleSheet.create({
  box: { marginTop: space.lg, gap: space.xs },
  row: { flexDirection: 'row', gap: space.sm },
  text: { flex: 1 },
});
