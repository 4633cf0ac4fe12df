/*
 * Shows the settings card for face recognition: its switch, a preview, the list of cameras and the
 * state of the face service. The switch is stored at once, whereas a camera picked in the list
 * stays in this component's state until the save button stores it. Looking for cameras fills the
 * list and sets the choice back to the stored one. The preview runs on the camera from
 * `useFaceCamera`, which is started and stopped here and reports failures through its `trouble`.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { BaiduFaceService } from '../../services/cameras/baidu-face-service';
import type { CameraEntry } from '../../services/cameras/camera';
import { CameraManager } from '../../services/cameras/camera-manager';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Badge } from '../kit/badge';
import { Dropdown } from '../kit/dropdown';
import { Field } from '../kit/fields';
import { SettingCard } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { FaceIcon } from '../members/faces/face-icon';
import { FaceView, useFaceCamera } from '../members/faces/face-view';
import { PlayIcon, RefreshIcon, SearchIcon, StopIcon, WarningIcon } from '../shell/icons';
import { confirm, notice } from '../shell/layers/confirm';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './camera-config-widget.module.css';

/** Whether members are known by their faces, and which camera looks at them. */
export const CameraConfigWidget = observer(function CameraConfigWidget() {
  const camera = useFaceCamera();
  const [cameras, setCameras] = useState<readonly CameraEntry[]>([]);
  // Null until cameras have been looked for, and again after switching off. Tests compare with
  // null because 0 is a camera's index too.
  const [selected, select] = useState<number | null>(null);
  const isOn = setting('face_recognition_enabled');

  const detect = async (): Promise<number> => {
    const found = await shared(CameraManager).list();
    setCameras(found);
    // Replaces a pick that was not saved yet, so a new search begins from the stored camera.
    select(setting('face_camera_index'));
    return found.length;
  };
  // Runs once, when the card appears. With recognition switched off no cameras are looked for
  // until the switch or the button asks for it.
  useEffect(() => {
    void shared(BaiduFaceService).recall();
    if (setting('face_recognition_enabled')) void detect();
  }, []);

  const change = async (value: boolean): Promise<void> => {
    // Switching off ends the preview before the setting is stored, and empties the list and the
    // choice.
    if (!value) {
      camera.stop();
      setCameras([]);
      select(null);
    }
    await saveSettings({ face_recognition_enabled: value });
    MessageBar.show(S(value ? 'settings.camera_face_enabled' : 'settings.camera_face_disabled'), { kind: value ? 'success' : 'warning', seconds: 2 });
    // Comes after saving and without a message of its own, since the one about the switch has just
    // been shown.
    if (value) await detect();
  };
  const detectAloud = async (): Promise<void> => {
    const count = await detect();
    MessageBar.show(S('settings.camera_detect_done', { count }), { kind: count ? 'success' : 'warning', seconds: 2 });
  };
  // The index can be handed in because a choice made in the same click is not yet in `selected`.
  const show = async (index = selected): Promise<void> => {
    if (index === null) return askToSelect();
    await camera.start(index);
    // Read after `start` has finished, and kept in a constant so that the notice below does not
    // depend on what `stop` leaves behind.
    const { trouble } = camera;
    if (!trouble) return;
    camera.stop();
    void notice({ title: trouble.message, icon: <WarningIcon />, content: <p className={styles.trouble}>{trouble.hint}</p> });
  };
  // A mere pick does not start the camera; only a running preview moves to the new one. `show`
  // gets the index itself, as `selected` still holds the old value until the next render.
  const choose = (index: number): void => {
    select(index);
    if (camera.isOn) void show(index);
  };

  const choices = cameras.map(({ index, name }) => ({ value: String(index), label: `${index}: ${name}`, note: isForGoods(index) ? S('settings.camera_tag_ai') : undefined }));
  // Keeps a stored camera visible when it is unplugged: with 2 stored and only 0 and 1 found, a
  // third entry for 2 says that it was not detected.
  if (selected !== null && !cameras.some(({ index }) => index === selected)) choices.push({ value: String(selected), label: S('settings.camera_not_detected', { id: selected }), note: undefined });
  // The order matters: a running camera comes first, then a list that has cameras to preview, and
  // last the advice to look for some.
  const hint = camera.isOn ? 'settings.camera_loading' : cameras.length ? 'settings.camera_preview_hint' : 'settings.camera_detect_hint';
  const title = S('settings.camera_face_config_title');
  return (
    <SettingCard icon={<FaceIcon size={20} />} title={<Title>{title}</Title>} label={title} isOn={isOn} onSwitch={change}>
      <div className={styles.panel}>
        <div className={styles.preview}>
          <FaceView camera={camera} hint={S(hint)} />
        </div>
        <div className={styles.controls}>
          <TouchButton wide size="small" icon={<SearchIcon size={20} />} onClick={detectAloud}>
            {S('settings.camera_detect_btn')}
          </TouchButton>
          <Field label={S('settings.camera_select_label')}>
            <Dropdown label={S('settings.camera_select_label')} hint={S('settings.camera_select_hint')} choices={choices} value={selected === null ? '' : String(selected)} onChange={(index) => choose(Number(index))} />
          </Field>
          {camera.isOn ? (
            <TouchButton wide size="small" kind="danger" icon={<StopIcon size={20} />} onClick={() => camera.stop()}>
              {S('settings.camera_preview_stop')}
            </TouchButton>
          ) : (
            <TouchButton wide size="small" icon={<PlayIcon size={20} />} onClick={() => show()}>
              {S('settings.camera_preview_start')}
            </TouchButton>
          )}
          <TouchButton wide size="small" kind="primary" onClick={() => save(selected)}>
            {S('settings.camera_save_settings')}
          </TouchButton>
        </div>
      </div>
    </SettingCard>
  );
});

/** With how the service for faces stands. */
const Title = observer(function Title({ children }: { children: string }) {
  const { isConfigured } = shared(BaiduFaceService);
  return (
    <>
      {children}
      <Badge color={isConfigured ? 'success' : 'warning'}>{S(isConfigured ? 'settings.camera_api_configured' : 'settings.camera_api_pending')}</Badge>
      <TouchButton kind="quiet" size="small" aria-label={S('settings.camera_api_refresh')} icon={<RefreshIcon size={20} />} onClick={refresh} />
    </>
  );
});

/** Also while goods are not recognised. */
const isForGoods = (index: number): boolean => shared(CameraManager).looksAtGoods(index) || index === shared(CameraManager).aiCameraIndex;

const askToSelect = (): void => MessageBar.show(S('settings.camera_select_first'), { kind: 'warning' });

async function refresh(): Promise<void> {
  const service = shared(BaiduFaceService);
  try {
    await service.forceRefresh();
    // A refresh can succeed and still find the service not configured, so the state is read after
    // it and decides between success and warning.
    MessageBar.show(S(service.isConfigured ? 'settings.camera_api_updated' : 'settings.camera_api_not_configured'), { kind: service.isConfigured ? 'success' : 'warning' });
  } catch (error) {
    MessageBar.show(S('settings.camera_api_refresh_failed', { error: errorText(error) }), { kind: 'error' });
  }
}

/**
 * Stores the picked camera. Nothing is written without a choice, or when the cashier declines to
 * share a camera that is looking at goods.
 */
async function save(index: number | null): Promise<void> {
  if (index === null) return askToSelect();
  const question = { title: S('settings.camera_conflict_title'), icon: <WarningIcon />, content: <p className={styles.trouble}>{S('settings.camera_conflict_text')}</p>, yes: S('settings.camera_conflict_continue') };
  // Asks only while the camera looks at goods; the tag in the list also marks the AI camera at
  // other times.
  if (shared(CameraManager).looksAtGoods(index) && !(await confirm(question))) return;
  await saveSettings({ face_camera_index: index });
  MessageBar.show(S('settings.camera_saved', { id: index }), { kind: 'success', seconds: 2 });
}
