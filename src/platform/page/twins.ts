import { fromTwin, toTwin } from '../bridge/twins';

const loading = 'img, iframe, video, audio, source, image';

/** Lets page scripts use private addresses wherever web addresses work. */
export function mapPrivateAddresses(): void {
  const { fetch } = globalThis;
  globalThis.fetch = (input, init) => {
    const asked = input instanceof Request ? input.url : String(input);
    const twin = toTwin(asked);
    if (twin === asked) return fetch(input, init);
    return fetch(input instanceof Request ? new Request(twin, input) : twin, init);
  };

  for (const type of [HTMLImageElement, HTMLIFrameElement, HTMLMediaElement, HTMLSourceElement]) {
    const { get, set, ...rest } = Object.getOwnPropertyDescriptor(type.prototype, 'src')!;
    Object.defineProperty(type.prototype, 'src', {
      ...rest,
      get() {
        return fromTwin(get!.call(this));
      },
      set(address) {
        set!.call(this, toTwin(String(address)));
      },
    });
  }

  const { setAttribute } = Element.prototype;
  Element.prototype.setAttribute = function (name, value) {
    const loads = (name === 'src' || name === 'href') && this.matches(loading);
    setAttribute.call(this, name, loads ? toTwin(String(value)) : value);
  };
}
