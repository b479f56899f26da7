import { useNavigation } from 'expo-router';

import { showAlert } from '@/ui';

/** Says that a form is saved and then leaves it, however the message is closed, unless the user has left meanwhile. */
export function useSavedMessage(back: () => void): (message: string) => void {
  const navigation = useNavigation();
  const leave = () => navigation.isFocused() && back();
  return (message) => showAlert('成功', message, [{ text: '确定', onPress: leave }], { onDismiss: leave });
}
