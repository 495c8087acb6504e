/**
 * The features of the app. Later ones lie above earlier ones and get the back button first.
 * A feature file may import another's account state, as long as no two import each other.
 */
import type { Feature } from '#/app/feature';
import { announcements } from './announcements';
import { appearance } from './appearance';
import { appLock } from './appLock';
import { backups } from './backups';
import { calls } from './calls';
import { chatSettings } from './chatSettings';
import { clearing } from './clearing';
import { contacts } from './contacts';
import { conversation } from './conversation';
import { groupDashboards } from './groupDashboards';
import { groupHistory } from './groupHistory';
import { groups } from './groups';
import { inbox } from './inbox';
import { integrations } from './integrations';
import { invites } from './invites';
import { media } from './media';
import { messageSearch } from './messageSearch';
import { photoZoom } from './photoZoom';
import { profiles } from './profiles';
import { pushNotifications } from './pushNotifications';
import { reports } from './reports';
import { scheduling } from './scheduling';
import { settings } from './settings';
import { spaces } from './spaces';
import { stars } from './stars';
import { updates } from './updates';

export const FEATURES: readonly Feature[] = [
  appearance,
  appLock,
  pushNotifications,

  // Tabs and the open conversation
  inbox,
  spaces,
  contacts,
  settings,
  conversation,
  chatSettings,
  groupHistory,
  scheduling,
  announcements,
  messageSearch,
  stars,
  groupDashboards,

  // Sheets
  groups,
  clearing,
  integrations,
  invites,
  updates,
  profiles,
  backups,
  reports,

  // Above the sheets
  media,
  photoZoom,
  calls,
];
