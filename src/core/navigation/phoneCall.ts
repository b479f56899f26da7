import { openLink } from '@/platform/linking';
import { showAlert } from '@/ui/dialogs';

const bare = (number: string): string => number.replace(/[\s\-()]/g, '');

/** A mobile number, a landline with or without its area code, or a service number. */
const WHOLE = /^(?:(?:\+?86)?1[3-9]\d{9}|(?:0|\+86)\d{2,3}[2-9]\d{6,7}|[2-9]\d{6,7}|[48]00\d{7})$/;

/** Blanks stand within numbers and between them: they part only what is whole on both sides. */
function partedAtBlanks(pieces: readonly string[]): string[] | null {
  for (let end = pieces.length; end > 0; end--) {
    const first = pieces.slice(0, end).join(' ');
    if (!WHOLE.test(bare(first))) continue;
    const others = end === pieces.length ? [] : partedAtBlanks(pieces.slice(end));
    if (others) return [first, ...others];
  }
  return null;
}

/** Fewer digits are a house number, an extension or a slip. */
const SHORTEST = 3;
/** Registries hide digits of many numbers ("0998-282****"): nobody can be called by them. */
const isHidden = (text: string) => text.includes('**');
const isNumber = (text: string) => text.replace(/\D/g, '').length >= SHORTEST && !isHidden(text);

/** The telephone numbers that a field holds, as they were written, each once. */
export function numbersIn(text: string): string[] {
  const numbers = text
    .split(/[,，、;；/\r\n]/)
    .filter(isNumber)
    .flatMap((part) => partedAtBlanks(part.trim().split(/\s+/)) ?? [part.trim()]);
  return [...new Map(numbers.map((number) => [bare(number), number])).values()];
}

/** Shows the number in the phone's dialler; of several the one that the user chooses. */
export async function makePhoneCall(text: string | null | undefined): Promise<void> {
  if (!text) return;
  const numbers = numbersIn(text);
  const number = numbers.length > 1 ? await chosenOf(numbers) : (numbers[0] ?? text);
  if (number && isHidden(number)) return showAlert('号码不完整', `${number}\n部分数字被隐藏，无法拨打`);
  if (number) await openLink(`tel:${bare(number)}`);
}

/** Null when the user gives up. */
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
