/** Whether shaking the phone opens the problem report, as this device keeps it. */
const STORAGE_KEY = 'varno.shakeToReport';

export function shakeToReport(): boolean {
  try {
    return localStorage.getItem(STORAGE_KEY) !== 'off';
  } catch {
    return true;
  }
}

export function setShakeToReport(on: boolean): void {
  try {
    if (on) localStorage.removeItem(STORAGE_KEY);
    else localStorage.setItem(STORAGE_KEY, 'off');
  } catch {
    // A device that keeps nothing stays with the default.
  }
}
