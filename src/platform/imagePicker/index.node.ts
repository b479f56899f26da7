import { onNewPhone } from '../node/newPhone';
import type { PickedImage } from './types';

/** What the user picks or takes next. */
export const imageDialogs: { picks: PickedImage[]; photo: PickedImage | null } = { picks: [], photo: null };
onNewPhone(() => void Object.assign(imageDialogs, { picks: [], photo: null }));

export const pickImages = async ({ limit = 0 }: { limit?: number } = {}): Promise<PickedImage[]> =>
  imageDialogs.picks.slice(0, limit || undefined);

export const takePhoto = async (): Promise<PickedImage | null> => imageDialogs.photo;
