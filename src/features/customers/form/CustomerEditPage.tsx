import { useEffect, useEffectEvent } from 'react';

import { useNetBack, useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { Loading, Screen } from '@/ui';

/** Redirects to the customer form. */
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
