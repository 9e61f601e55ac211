import { germanDecimal, reasonOf } from '../../lib/text';
import { byId, setText } from '../../lib/ui/dom';
import { log } from '../routing/news';

/** A size in GiB, as the AI centre writes it: "16,0 GB". */
export const gigabytes = (bytes: number, decimals: number) => `${germanDecimal(bytes / 1024 ** 3, decimals)} GB`;

/** Shows how much memory and disk are free. Without a host the placeholders stay. */
export async function loadHardwareInfo() {
  try {
    const info = await window.desktopSystem?.getHardwareInfo();
    if (!info) return;
    for (const part of ['ram', 'disk'] as const) {
      const { total, free } = info[part];
      const used = total ? Math.round(((total - free) / total) * 100) : 0;
      setText(`${part}FreeText`, gigabytes(free, 1));
      setText(`${part}TotalText`, gigabytes(total, 1));
      setText(`${part}PercentText`, `${used} %`);
      byId(`${part}Bar`)?.style.setProperty('width', `${used}%`);
    }
  } catch (error) {
    log(`⚠️ Hardware-Info konnte nicht geladen werden: ${reasonOf(error)}`);
  }
}
