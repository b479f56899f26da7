import { StaleDataBanner, type StaleDataBannerProps } from '@/records/base/answers/Unanswered';

/** Shown above a lead's follow-ups if those of the backend couldn't be loaded. */
export const PartialBanner = (props: StaleDataBannerProps) => (
  <StaleDataBanner text="未能读取全部跟进，仅显示本机记录" {...props} />
);
