/** Shows on the sign-in screen which server is in use, and opens the list of servers. */

import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SERVER } from '#/base/serverList';
import { useT } from '#/i18n/t';
import { serverHost } from '#/net/servers/serverAddress';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { Sheet } from '#/ui/overlays/Sheet';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { ServerListView } from './ServerListView';
import { activeServerName } from './useServers';

/**
 * The chip takes its name and host directly from the server in use, while the sheet is mounted
 * only when open, so ServerListView reads its rows afresh each time.
 */
export function ServerChip() {
  const t = useT();
  const { c } = useTheme();
  const [isOpen, setOpen] = useState(false);
  // Held here and not in the list, because the sheet's title, stickiness and closing depend on it.
  // Closing while adding only leads back to the list; closing from the list shuts the sheet.
  const [adding, setAdding] = useState(false);
  const name = activeServerName();
  // Without an added server, SERVER is empty, and so is the host, which leaves out the second line
  // of the chip.
  const host = SERVER && serverHost(SERVER.url);
  const title = t('shared.server.title');
  // Joins only the parts that exist: title "Server", name "Home" and host "home.test" give
  // "Server: Home, home.test", and without a host just "Server: Home".
  const spoken = [`${title}: ${name}`, host].filter(Boolean).join(', ');
  return (
    <>
      <Tap
        role="button"
        aria-label={`${spoken}. ${t('shared.server.change')}`}
        onPress={() => {
          // The sheet opens on the list, whatever this flag held before.
          setAdding(false);
          setOpen(true);
        }}
        style={[styles.chip, { borderColor: c['line-strong'] }]}
      >
        <Icon name="server" size={18} color={c['fg-3']} />
        <View style={styles.names}>
          <AppText size="small" tone="fg-2" numberOfLines={1}>
            {`${title}: `}
            <AppText size="small" weight="600">
              {name}
            </AppText>
          </AppText>
          {!!host && (
            <AppText size="caption" tone="fg-3">
              {host}
            </AppText>
          )}
        </View>
        <Icon name="chevronDown" size={16} color={c['fg-3']} />
      </Tap>
      {isOpen && (
        <Sheet
          title={adding ? t('shared.server.add') : title}
          sticky={adding}
          onClose={() => (adding ? setAdding(false) : setOpen(false))}
        >
          <ServerListView inSheet adding={adding} setAdding={setAdding} />
        </Sheet>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  chip: {
    maxWidth: '100%',
    minHeight: 44,
    flexDirection: 'row',
    alignSelf: 'center',
    alignItems: 'center',
    gap: space.sm,
    marginTop: space.xl,
    paddingHorizontal: space.lg,
    paddingVertical: space.xs,
    borderWidth: 1,
    borderRadius: radius.xl,
    overflow: 'hidden',
  },
  names: { flexShrink: 1 },
});
