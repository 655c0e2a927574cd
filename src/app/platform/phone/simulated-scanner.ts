import type { SimulatedPhone } from './simulated-phone.ts';

const LOOK = `
  position: fixed; top: auto; bottom: 24px; width: min(90vw, 360px); padding: 16px; border: 2px dashed var(--app-outline); border-radius: var(--app-radius);
  background: var(--ion-card-background); color: var(--ion-text-color); font: 1rem var(--ion-font-family);`;

/** In browsers, a person types what the camera sees. Only for development, so it speaks English. */
export function askForCode(instructions: string): Promise<NonNullable<SimulatedPhone['scans']>[number]> {
  const dialog = document.createElement('dialog');
  dialog.style.cssText = LOOK;
  dialog.innerHTML = `
    <form method="dialog" style="display: grid; gap: 12px">
      <label style="display: grid; gap: 8px"><b>Simulated phone: the scanner</b><span></span><input name="code" autocomplete="off" placeholder="Text of the QR code"></label>
      <div style="display: flex; gap: 8px"><button value="scan">Scan</button> <button value="close">Close</button> <button value="fail">Fail</button></div>
    </form>`;
  dialog.querySelector('span')!.textContent = instructions;
  for (const part of dialog.querySelectorAll<HTMLElement>('input, button')) part.style.cssText = 'min-height: 48px; padding: 0 12px; font: inherit';
  // An open modal would fetch the focus back.
  const keepFocus = (event: Event) => dialog.contains(event.target as Node) && event.stopPropagation();
  addEventListener('focus', keepFocus, true);
  document.body.append(dialog);
  dialog.showModal();
  return new Promise(resolve =>
    dialog.addEventListener('close', () => {
      removeEventListener('focus', keepFocus, true);
      dialog.remove();
      const { returnValue } = dialog;
      resolve(returnValue === 'scan' ? dialog.querySelector('input')!.value : returnValue === 'fail' ? { error: 'The camera fails' } : null);
    }),
  );
}
