import type { TransferProgress } from './transferFigures';

/** What the card of `UpdateDownloadHost` shows. */
export interface UpdateProgress extends TransferProgress {
  visible: boolean;
  version: string;
  phase: 'downloading' | 'installing';
  /** Text that replaces the default hint while installing. */
  message?: string;
  onCancel?: () => void;
}

const NOTHING_YET: TransferProgress = {
  percent: 0,
  speedBps: 0,
  writtenBytes: 0,
  totalBytes: 0,
  etaSeconds: 0,
};

let state: UpdateProgress = { visible: false, version: '', phase: 'downloading', ...NOTHING_YET };
const listeners = new Set<() => void>();

function change(next: Partial<UpdateProgress>): void {
  state = { ...state, ...next };
  for (const listener of listeners) listener();
}

export const getUpdateProgress = (): UpdateProgress => state;

export function onUpdateProgress(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const showUpdateProgress = (version: string, onCancel: () => void): void =>
  change({ visible: true, version, phase: 'downloading', ...NOTHING_YET, message: undefined, onCancel });

export const updateUpdateProgress = (progress: Partial<TransferProgress>): void => change(progress);

export const setUpdatePhase = (phase: UpdateProgress['phase'], message?: string): void =>
  change({ phase, message });

export const hideUpdateProgress = (): void => change({ visible: false });
