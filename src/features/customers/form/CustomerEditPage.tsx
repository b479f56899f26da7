import { useEffect, useEffectEvent } from 'react';

import { useNetBack, useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { Loading, Screen } from '@/ui';

/** Leads on to the form, which takes its place. */
export function CustomerEditPage() {
  const { id } = useSafeSearchParams<{ id: string }>();
  const router = useSafeRouter();
  const back = useNetBack('/');
  const leadOn = useEffectEvent(() => {
    if (id) router.replace('/customer-create', { editId: id });
    else back();
  });
  useEffect(() => leadOn(), []);
  return (
    <Screen>
      <Loading text="" />
    </Screen>
  );
}
