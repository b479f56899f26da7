import { ExplanationPage } from '@/core/navigation/ExplanationPage';

export function UserPermissionsScreen() {
  return (
    <ExplanationPage
      icon="user-shield"
      title="用户权限"
      text={
        '权限要服务器下发并强制校验才有意义。\n离线单机版里数据都在本机，成员管理由管理员统一配置，无需在手机端操作。'
      }
    />
  );
}
