/** The device's store of one user on one server. Nothing is opened before it is first used. */
import type { UserId } from '#/base/ids';
import { SCOPE } from '#/base/serverList';
import { chatKeyring } from './chatKeyring';
import { databaseStore } from './databaseStore';
import { erasableStore } from './erasableStore';
import { loadEraseOptions } from './eraseOptions';
import type { LocalStore } from './types';

export const openLocalStore = (userId: UserId, scope = SCOPE): LocalStore =>
  erasableStore(databaseStore(userId, scope), chatKeyring(userId, scope), loadEraseOptions);
