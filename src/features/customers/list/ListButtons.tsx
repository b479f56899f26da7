import { useEffect, useState } from 'react';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { getShowAddButton, getShowCameraButton, getShowFilterButton } from '@/features/photos';
import { isPageEnabled, useFloatingFilterConfig } from '@/records/people/button/config';
import { Fab, fabClearance } from '@/ui';

/** Distance of the buttons from the bottom. The lowest place belongs to the people filter. */
const BOTTOM = 60;

interface ShownButtons {
  hasCamera: boolean;
  hasAdd: boolean;
  hasFilter: boolean;
}

/** Returns the floating buttons that the user and the company want; read again whenever the screen is shown. */
export function useListButtons(isFocused: boolean, mayFilter: boolean): ShownButtons {
  const isEnabled = isPageEnabled(useFloatingFilterConfig(), 'customer');
  const [wanted, setWanted] = useState<ShownButtons>({ hasCamera: true, hasAdd: true, hasFilter: true });
  useEffect(() => {
    if (!isFocused) return;
    void Promise.all([getShowCameraButton(), getShowAddButton(), getShowFilterButton()]).then(
      ([hasCamera, hasAdd, hasFilter]) => setWanted({ hasCamera, hasAdd, hasFilter }),
    );
  }, [isFocused]);
  if (isEnabled) return { ...wanted, hasFilter: wanted.hasFilter && mayFilter };
  return { hasCamera: false, hasAdd: false, hasFilter: false };
}

/** Returns the space to leave at the end of the list, so that the buttons don't cover its last row. */
export const clearanceOf = (buttons: ShownButtons): number =>
  fabClearance(Object.values(buttons).filter(Boolean).length, BOTTOM);

export function ListButtons({ buttons: { hasCamera, hasAdd, hasFilter } }: { buttons: ShownButtons }) {
  const router = useSafeRouter();
  const first = hasFilter ? 1 : 0;
  return (
    <>
      {hasAdd && (
        <Fab
          icon="plus"
          label="添加客户"
          onPress={() => router.push('/customer-create')}
          place={first}
          bottom={BOTTOM}
        />
      )}
      {hasCamera && (
        <Fab
          icon="camera"
          label="拍照"
          tone="success"
          onPress={() => router.push('/camera')}
          onLongPress={() => router.push('/photo-records')}
          place={first + (hasAdd ? 1 : 0)}
          bottom={BOTTOM}
        />
      )}
    </>
  );
}
