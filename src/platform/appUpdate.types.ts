/**
 * Downloads and installs a new package of the app. Packages are named by their file name, and are
 * kept in a cache folder of their own. `appUpdate` is null where the app can't update itself.
 */
export interface DownloadStatus {
  /** `missing`: the service doesn't know the id. */
  status: 'missing' | 'running' | 'paused' | 'failed' | 'done';
  bytes: number;
  /** 0 or less when unknown. */
  total: number;
  /** For a failure: an HTTP status, or one of the service's own codes. */
  reason: number;
  /** Of the finished file. */
  path: string | null;
}

/** The system's download service, which goes on while the app is closed. Any call may throw. */
export interface SystemDownloads {
  startDownload(url: string, fileName: string): number;
  downloadStatus(id: number): DownloadStatus;
  cancelDownload(id: number): void;
  /** Moves a finished download to where packages are kept, replacing what is there. */
  take(path: string, fileName: string): Promise<void>;
}

export interface DownloadOptions {
  signal: AbortSignal;
  onProgress(bytes: number): void;
}

export interface AppUpdate {
  /** The name by which the phone knows this app. */
  packageName: string;
  installedBuild: number;
  /** Replaces the package. */
  download(url: string, fileName: string, options: DownloadOptions): Promise<void>;
  /** In bytes; null when there is no such package. */
  size(fileName: string): number | null;
  /** Fewer than `length` bytes at the end of the file. */
  read(fileName: string, from: number, length: number): Promise<Uint8Array>;
  /** In lower-case hexadecimal. */
  sha256(fileName: string): Promise<string>;
  /** Deletes every package and every finished system download. */
  clear(): Promise<void>;
  /** Whether the system lets this app install packages. */
  canInstall(): boolean;
  /** Both resolve when the user is back, and reject when the system's screen can't be opened. */
  install(fileName: string): Promise<void>;
  openInstallSettings(): Promise<void>;

  /** Without it, the app downloads by itself. */
  system?: SystemDownloads;
}
