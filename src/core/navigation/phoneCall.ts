import { openLink } from '@/platform/linking';
import { showAlert } from '@/ui/dialogs';

const bare = (number: string): string => number.replace(/[\s\-()]/g, '');

/** A mobile number, a landline with or without its area code, or a service number. */
const WHOLE = /^(?:(?:\+?86)?1[3-9]\d{9}|(?:0|\+86)\d{2,3}[2-9]\d{6,7}|[2-9]\d{6,7}|[48]00\d{7})$/;

/**
 * Splits numbers at spaces. Numbers contain spaces too, so it only splits where all parts are complete numbers;
 * null if that is impossible.
 */
function partedAtBlanks(pieces: readonly string[]): string[] | null {
  for (let end = pieces.length; end > 0; end--) {
    const first = pieces.slice(0, end).join(' ');
    if (!WHOLE.test(bare(first))) continue;
    const others = end === pieces.length ? [] : partedAtBlanks(pieces.slice(end));
    if (others) return [first, ...others];
  }
  return null;
}

/** Fewest digits of a phone number. Fewer are a house number, an extension or a slip. */
const SHORTEST = 3;
/** Company registries mask digits of many numbers ("0998-282****"), which can't be dialled. */
const isHidden = (text: string) => text.includes('**');
const isNumber = (text: string) => text.replace(/\D/g, '').length >= SHORTEST && !isHidden(text);

/** Returns the phone numbers in a field as they were written, without duplicates. */
export function phoneNumbersIn(text: string): string[] {
  const numbers = text
    .split(/[,，、;；/\r\n]/)
    .filter(isNumber)
    .flatMap((part) => partedAtBlanks(part.trim().split(/\s+/)) ?? [part.trim()]);
  return [...new Map(numbers.map((number) => [bare(number), number])).values()];
}

/** Opens the number in the phone's dialler. If there are several, the user chooses one. */
export async function makePhoneCall(text: string | null | undefined): Promise<void> {
  if (!text) return;
  const numbers = phoneNumbersIn(text);
  const number = numbers.length > 1 ? await chosenOf(numbers) : (numbers[0] ?? text);
  if (number && isHidden(number)) return showAlert('号码不完整', `${number}\n部分数字被隐藏，无法拨打`);
  if (number) await openLink(`tel:${bare(number)}`);
}

/** Asks the user to choose a number. Resolves to null when the user cancels. */
const chosenOf = (numbers: readonly string[]): Promise<string | null> =>
  new Promise((resolve) => {
    const giveUp = () => resolve(null);
    showAlert(
      '选择号码',
      undefined,
      [
        ...numbers.map((number) => ({ text: number, onPress: () => resolve(number) })),
        { text: '取消', style: 'cancel', onPress: giveUp },
      ],
      { onDismiss: giveUp, onLost: giveUp },
    );
  });
