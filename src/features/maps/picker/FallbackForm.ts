import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import type { Coordinates } from '@/core/location/gcj02';
import { refreshLocation } from '@/core/location/location';

import { geocodeOutcome } from '../geocoding';
import { addressAt, isOnEarth, type PickedLocation, UNKNOWN_PLACE } from './pickedLocation';

interface Texts {
  latitude: string;
  longitude: string;
  search: string;
  /** The address that was found, or why there is none. */
  result: string;
}

/** Formats a coordinate with six decimal places, which are exact to about 10 cm. */
const textOfDegrees = (degrees: number) => String(Number(degrees.toFixed(6)) || '');

const typedNumber = (text: string) => (text.trim() === '' ? Number.NaN : Number(text));

/** Picking a place without a map: by its name, by the phone's position, or by its coordinates. */
export class FallbackForm extends Watched<Texts> {
  private readonly picks = newestLoad();

  constructor(
    { latitude, longitude }: Coordinates,
    private readonly report: (location: PickedLocation) => void,
  ) {
    super({ latitude: textOfDegrees(latitude), longitude: textOfDegrees(longitude), search: '', result: '' });
  }

  type(texts: Partial<Texts>): void {
    this.change(texts);
  }

  async search(): Promise<void> {
    const text = this.current().search.trim();
    if (!text) return;
    const { kind, position } = await geocodeOutcome(text);
    if (position) await this.pick({ latitude: position.lat, longitude: position.lng });
    else this.change({ result: kind === 'notFound' ? '未找到该地点' : '搜索失败，请重试' });
  }

  async locate(): Promise<void> {
    const spot = await refreshLocation();
    if (!spot.isFallback) await this.pick(spot);
    else this.change({ result: '定位失败，请手动输入坐标' });
  }

  async confirm(): Promise<void> {
    const [latitude, longitude] = [
      typedNumber(this.current().latitude),
      typedNumber(this.current().longitude),
    ];
    if (isOnEarth(latitude, longitude)) await this.pick({ latitude, longitude });
    else this.change({ result: '请输入有效的经纬度' });
  }

  private async pick({ latitude, longitude }: Coordinates): Promise<void> {
    const isNewest = this.picks.start();
    this.change({ latitude: textOfDegrees(latitude), longitude: textOfDegrees(longitude) });
    this.report({ latitude, longitude, address: '' });
    const address = (await addressAt({ latitude, longitude })) || UNKNOWN_PLACE;
    if (!isNewest()) return;
    this.change({ result: address });
    this.report({ latitude, longitude, address });
  }
}
