import { type Ref, useImperativeHandle, useRef, useState } from 'react';

import { ErrorBoundary } from '@/core/start/ErrorBoundary';

import { MapView } from '../page/MapView';
import { useWebKey } from '../page/useWebKey';
import { MapCrashFallback } from './MapCrashFallback';
import { pickerPage } from './page';
import { DEFAULT_START, type PickedLocation, pickIn } from './pickedLocation';

export interface MapContentHandle {
  /** Returns the last picked place; null if there is none. */
  getLocation(): PickedLocation | null;
}

interface MapContentProps {
  ref?: Ref<MapContentHandle>;
  initialLat?: number;
  initialLng?: number;
  /** Called for every place at which the map comes to rest. */
  onLocationSelected: (location: PickedLocation) => void;
}

/** Map for picking a place, or a form if the web view can't run. */
export function MapContent({
  ref,
  initialLat = DEFAULT_START.latitude,
  initialLng = DEFAULT_START.longitude,
  onLocationSelected,
}: MapContentProps) {
  const webKey = useWebKey();
  const lastPick = useRef<PickedLocation | null>(null);
  const [hasCrashed, setCrashed] = useState(false);
  useImperativeHandle(ref, () => ({ getLocation: () => lastPick.current }), []);

  const start = { latitude: initialLat, longitude: initialLng };
  const report = (location: PickedLocation | null) => {
    if (!location) return;
    lastPick.current = location;
    onLocationSelected(location);
  };
  const form = <MapCrashFallback start={start} onReport={report} />;
  if (hasCrashed) return form;
  return (
    <ErrorBoundary
      fallback={form}
      onError={({ message }) => console.error('[MapContent] WebView crash caught by ErrorBoundary:', message)}
    >
      <MapView
        title="选择位置"
        html={webKey === null ? null : pickerPage(start, webKey)}
        takesFocus
        onMessage={(message) => report(pickIn(message))}
        onProcessGone={() => setCrashed(true)}
      />
    </ErrorBoundary>
  );
}
