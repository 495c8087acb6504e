/**
 * Collects what each feature contributes to a screen. The list of features never changes, so their
 * hooks always run in the same order and their children need no keys.
 */
import { createElement, Fragment, type ReactNode } from 'react';
import { useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';

export const eachFeature = (
  features: readonly Feature[],
  render: (feature: Feature) => ReactNode,
): ReactNode => createElement(Fragment, null, ...features.map(render));

/** Calls one hook of every feature and gives their results in the order of the list. */
export const useEachFeature = <Args extends unknown[], Result>(
  hookOf: (feature: Feature) => ((...args: Args) => Result) | undefined,
  ...args: Args
): (Result | undefined)[] => useAccount().features.map((feature) => hookOf(feature)?.(...args));
