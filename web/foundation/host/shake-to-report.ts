/** Whether shaking the phone opens the problem report, as this device keeps it. */
import { keepOnDevice, readFromDevice } from '../device/device-storage.ts';

const STORAGE_KEY = 'varno.shakeToReport';

export const shakeToReport = (): boolean => readFromDevice(STORAGE_KEY) !== 'off';

export const setShakeToReport = (on: boolean): void => keepOnDevice(STORAGE_KEY, on ? null : 'off');
