import { openLink } from '@/platform/linking';

/** Shows the number in the phone's dialler. */
export async function makePhoneCall(number: string | null | undefined): Promise<void> {
  if (!number) return;
  await openLink(`tel:${number.replace(/[\s\-()]/g, '')}`);
}
