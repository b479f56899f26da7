import { onNewPhone } from '../node/newPhone';
import type { PickedImage } from './types';

/** Pictures that the simulated user picks or takes next, and photos left from before a restart. */
export const imageDialogs: { picks: PickedImage[]; photo: PickedImage | null; pending: PickedImage[] } = {
  picks: [],
  photo: null,
  pending: [],
};
onNewPhone(() => void Object.assign(imageDialogs, { picks: [], photo: null, pending: [] }));

export const pickImages = async ({ limit = 0 }: { limit?: number } = {}): Promise<PickedImage[]> =>
  imageDialogs.picks.slice(0, limit || undefined);

export const takePhoto = async (): Promise<PickedImage | null> => imageDialogs.photo;

export const emptyPhotos = async (): Promise<string[]> => [];
export const pendingImages = async (): Promise<PickedImage[]> => imageDialogs.pending.splice(0);
