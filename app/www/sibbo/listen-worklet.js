/** Hands on what it hears, twenty blocks at once: single ones would cost the page several times as much. */
const BLOCKS = 20;

class SibboListen extends AudioWorkletProcessor {
  constructor() {
    super();
    this.heard = null;
    this.length = 0;
    this.isWanted = true;
    this.port.onmessage = () => {
      this.isWanted = false;
    };
  }

  process([[block]]) {
    if (block) {
      this.heard ??= new Float32Array(block.length * BLOCKS);
      this.heard.set(block, this.length);
      this.length += block.length;
      if (this.length >= this.heard.length) {
        this.port.postMessage(this.heard, [this.heard.buffer]);
        this.heard = null;
        this.length = 0;
      }
    }
    return this.isWanted;
  }
}

registerProcessor('sibbo-listen', SibboListen);
