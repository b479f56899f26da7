import { HeldBanner, type HeldBannerProps } from '@/records/base/answers/Unanswered';

/** Above a lead's follow-ups while the backend has not told its own. */
export const PartialBanner = (props: HeldBannerProps) => (
  <HeldBanner text="未能读取全部跟进，仅显示本机记录" {...props} />
);
