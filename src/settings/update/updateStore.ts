/** The state of the app's own update: the check, the offer, the download and the install. */
import { createStore, patch, type Store } from '#/base/store';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import type { AppUpdate } from '#/platform/appUpdate.types';
import type { Fetch } from '#/platform/http.types';
import { createPackageDownload, type DownloadStep } from './packageDownload';
import { apkFile, checkPublishedBuild, type PublishedBuild } from './publishedBuild';
import { offerOnItsOwn, postponementEntry, type UpdateStorage } from './updateMemory';

export interface UpdateState {
  checking: boolean;
  /** Only a manual check sets "failed". */
  result: 'unknown' | 'newer' | 'current' | 'failed';
  /**
   * Set by `offer` when no download is busy and cleared by `withdrawOffer`. Without it the sheet
   * does not open, and neither a download nor an install starts.
   */
  latest?: PublishedBuild;
  /** The sheet is open. */
  sheet: boolean;
  download: DownloadStep;
}

export interface UpdateOptions {
  phone: AppUpdate;
  /** The download location. */
  base: string;
  fetch: Fetch;
  storage: UpdateStorage;
  isInFront(): boolean;
}

export type UpdateStore = ReturnType<typeof createUpdateStore>;

export const AUTO_CHECK_EVERY_MS = 6 * 3600_000;
/**
 * Ten minutes instead of six hours, so that one failed check does not put off the next automatic
 * one for long.
 */
const RETRY_CHECK_MS = 600_000;
const OFFER: DownloadStep = { step: 'offer' };

export const createUpdateState = (): Store<UpdateState> =>
  createStore<UpdateState>({ checking: false, result: 'unknown', sheet: false, download: OFFER });

/**
 * Either step means a run is under way: `runDownload` then refuses to start another, and `offer`
 * leaves `latest` alone.
 */
export const isBusy = ({ step }: DownloadStep) => step === 'downloading' || step === 'checking';

export function createUpdateStore({ phone, base, fetch, storage, isInFront }: UpdateOptions) {
  const state = createUpdateState();
  const packages = createPackageDownload(phone, base, storage);
  const postponement = postponementEntry(storage);
  let checkGap = NO_WAIT;
  // Belongs to the most recent run and is replaced by the next one. It stays set after a run ends,
  // and aborting a finished run changes nothing on screen.
  let running: AbortController | undefined;
  let isHeld = false;
  let isSystemScreenOpen = false;

  /** Progress is reported far more often than it changes. */
  function setStep(download: DownloadStep) {
    // Compared by content, because two step objects with equal fields are still different
    // references.
    if (JSON.stringify(download) !== JSON.stringify(state.get().download))
      patch(state, { download });
  }

  async function checkForUpdate(isManual: boolean) {
    // `checking` is the lock against parallel checks. Each of the three outcomes below has to
    // clear it, or no later check could start.
    if (state.get().checking) return;
    // Set before the request goes out, and by manual checks too, so an automatic check does not
    // follow closely on either.
    checkGap = waitFor(AUTO_CHECK_EVERY_MS);
    patch(state, { checking: true });
    const checked = await checkPublishedBuild(fetch, base, phone.installedBuild);
    if (checked.state === 'newer') return offer(checked.latest, isManual);
    if (checked.state === 'current') return withdrawOffer();
    checkGap = waitFor(RETRY_CHECK_MS);
    // Spreading `false` adds nothing, so a failed automatic check leaves the earlier `result` as
    // it was.
    patch(state, { checking: false, ...(isManual && { result: 'failed' }) });
  }

  async function offer(latest: PublishedBuild, isManual: boolean) {
    const before = state.get();
    // During a busy download `latest` must stay the build being fetched, because the install later
    // derives its file from `latest`.
    if (!isBusy(before.download)) {
      // The same hash keeps the step, so a package that is ready stays ready after another check.
      // A different hash goes back to the offer.
      const isSame = latest.sha256 === before.latest?.sha256;
      patch(state, { latest, download: isSame ? before.download : OFFER });
      // Runs after the patch because it compares `latest` with this very object. It is not
      // awaited, so `checking` clears without waiting for the download.
      void resumeSavedDownload(latest);
    }
    patch(state, { checking: false, result: 'newer' });
    if (isManual || offerOnItsOwn(latest.build, await postponement.read(), Date.now())) {
      openUpdateSheet();
    }
  }

  async function withdrawOffer() {
    // Aborting comes first, so that late reports of the run cannot replace the `OFFER` set on the
    // next line.
    running?.abort();
    patch(state, { latest: undefined, sheet: false, download: OFFER });
    await packages.clearDownloads();
    patch(state, { checking: false, result: 'current' });
  }

  async function resumeSavedDownload(build: PublishedBuild) {
    const savedId = await packages.savedIdFor(build);
    const { latest, download } = state.get();
    // The state is read again after the wait, since it may have changed meanwhile. `===` compares
    // references, so a later check that stored a new object ends this resume even if the hash is
    // the same.
    if (savedId !== undefined && latest === build && download.step === 'offer') {
      await runDownload(savedId);
    }
  }

  /** True when it ends with a verified package. */
  async function runDownload(savedId?: number): Promise<boolean> {
    const { latest, download } = state.get();
    if (!latest || isBusy(download)) return false;
    running = new AbortController();
    const { signal } = running;
    // Each run holds its own signal, so an aborted run can no longer write its steps over those of
    // its successor.
    const onStep = (step: DownloadStep) => void (signal.aborted || setStep(step));
    // Comes before the first `await`, so that a second call already finds the download busy and
    // returns false.
    onStep({ step: 'checking' });
    const last = await packages.download({ latest, savedId, signal, onStep });
    onStep(last);
    return !signal.aborted && last.step === 'ready';
  }

  /** The system allows one such screen at a time, so a second press must not count as a failure. */
  async function openSystemScreen(open: () => Promise<void>) {
    if (isSystemScreenOpen) return;
    isSystemScreenOpen = true;
    // The rejection is handled here, so the next line still runs and releases the flag.
    await open().catch(() => setStep({ step: 'failed', why: 'install' }));
    isSystemScreenOpen = false;
  }

  async function installUpdate() {
    const { latest, download } = state.get();
    if (!latest || download.step !== 'ready' || !phone.canInstall()) return;
    // The system may empty the cache at any time.
    if (phone.size(apkFile(latest)) === null) setStep(OFFER);
    else await openSystemScreen(() => phone.install(apkFile(latest)));
  }

  function openUpdateSheet() {
    if (state.get().latest) patch(state, { sheet: true });
  }

  return {
    state,
    checkForUpdate,
    openUpdateSheet,
    installUpdate,
    canInstall: phone.canInstall,
    openInstallSettings: () => openSystemScreen(phone.openInstallSettings),
    async checkIfDue() {
      if (isInFront() && !isWaiting(checkGap)) await checkForUpdate(false);
    },
    async downloadUpdate() {
      // The hold and the foreground are read after the download ends, so a change during it
      // counts. If either forbids the install, the step stays "ready" for a later `installUpdate`.
      if ((await runDownload()) && !isHeld && isInFront()) await installUpdate();
    },
    /** While held, a finished download waits instead of opening the installer. */
    holdUpdateInstall(hold: boolean) {
      isHeld = hold;
    },
    /** Closes the sheet and stops a running download. */
    postponeUpdate() {
      const { latest, download } = state.get();
      running?.abort();
      packages.dropSystemDownload();
      // A verified package is kept for later. Any other step, a failure included, returns to the
      // offer.
      patch(state, { sheet: false, download: download.step === 'ready' ? download : OFFER });
      if (latest) postponement.write({ build: latest.build, at: Date.now() });
    },
  };
}
