import { ExplanationPage } from '@/core/navigation/ExplanationPage';

export function LeaveProgressScreen() {
  return (
    <ExplanationPage
      icon="umbrella-beach"
      title="请假进度"
      text={
        '请假需要「你提交、别人审批」两边看到同一份数据，必须有共享服务器。\n现在这是纯离线单机版，没有"审批人"这一方，做出来只能自己审自己，所以没有做。'
      }
      hint="需要请假时，直接跟负责人说一声；要留痕的话，可以用「提醒」给自己记一条。"
    />
  );
}
