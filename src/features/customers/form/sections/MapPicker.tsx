import { Overlay, Screen, ScreenHeader } from '@/ui';

/** Where the customer is, chosen on a map. */
export function MapPicker({ onClose }: { onClose: () => void }) {
  return (
    <Overlay onBack={onClose}>
      <Screen>
        <ScreenHeader title="选择位置" onBack={onClose} />
      </Screen>
    </Overlay>
  );
}
