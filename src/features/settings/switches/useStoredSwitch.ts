import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useAlert } from '@/ui';

import { StoredSwitch, type SwitchStore } from './StoredSwitch';

/** Returns a function that shows the message for a setting that couldn't be stored. */
export function useUnsavedAlert(): () => void {
  const alert = useAlert();
  return () => void alert.showError('设置失败', '无法保存设置，请重试');
}

/** Returns `value` and `onChange` for a `SwitchRow`. `onChange` resolves to whether the value was stored. */
export function useStoredSwitch(store: SwitchStore, meanwhile = true) {
  const sayUnsaved = useUnsavedAlert();
  const [stored] = useState(() => new StoredSwitch(store, meanwhile));
  const { isOn } = useWatched(stored);
  useEffect(() => void stored.load(), [stored]);
  return {
    value: isOn,
    async onChange(value: boolean): Promise<boolean> {
      const isStored = await stored.flip(value);
      if (!isStored) sayUnsaved();
      return isStored;
    },
  };
}
