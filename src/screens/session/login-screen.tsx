import { Button, PasswordInput, TextInput } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type FormEvent, useState } from 'react';
import { AuthService } from '../../services/session/auth-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { MedicalBackground } from '../../widgets/shell/medical-background';
import { navigator } from '../../widgets/shell/navigator';
import { ToastUtils } from '../../widgets/shell/toast-utils';

export const LoginScreen = observer(function LoginScreen() {
  const [phone, setPhone] = useState('');
  const [password, setPassword] = useState('');

  const login = async (event: FormEvent) => {
    event.preventDefault();
    try {
      const { success, message } = await shared(AuthService).loginWithPhone(phone, password);
      if (success) navigator().replaceAll('/pos');
      else ToastUtils.error(message);
    } catch (error) {
      debugLog(`❌ 登录失败: ${String(error)}`);
      ToastUtils.error(AuthService.describeLoginError(error));
    }
  };

  return (
    <MedicalBackground>
      <form onSubmit={(event) => void login(event)} style={{ display: 'grid', gap: 20, width: 380, margin: 'auto', paddingTop: '25vh' }}>
        <TextInput label="手机号" autoFocus value={phone} onChange={({ currentTarget }) => setPhone(currentTarget.value)} />
        <PasswordInput label="密码" value={password} onChange={({ currentTarget }) => setPassword(currentTarget.value)} />
        <Button type="submit" loading={shared(AuthService).isBusy}>
          登录
        </Button>
      </form>
    </MedicalBackground>
  );
});
