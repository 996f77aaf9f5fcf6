import { mergeMobileKeys } from './mergeMobileKeys';
import mobileFlat from './mobileFlat.zh.json';
import mobileHand from './mobileHand.zh.json';
import translation from './translation.zh.json';

export { translation };
export const mobile = mergeMobileKeys(mobileFlat, mobileHand, 'zh');
