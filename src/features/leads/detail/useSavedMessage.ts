import { useNavigation } from 'expo-router';

import { showAlert } from '@/ui';

/** Returns a function that shows a message and then leaves the form, unless the user has already left it. */
export function useSavedMessage(back: () => void): (message: string) => void {
  const navigation = useNavigation();
  const leave = () => navigation.isFocused() && back();
  return (message) => showAlert('成功', message, [{ text: '确定', onPress: leave }], { onDismiss: leave });
}
