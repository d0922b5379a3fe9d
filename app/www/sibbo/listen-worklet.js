/**
 * Hands on what it hears, each person on an input of their own: twenty blocks at once and all people together, since each message costs the
 * page more than what is in it.
 */
const BLOCKS = 20;

class SibboListen extends AudioWorkletProcessor {
  constructor() {
    super();
    /** By the numbers of the inputs. */
    this.heard = new Map();
    this.count = 0;
    this.isWanted = true;
    this.port.onmessage = () => {
      this.isWanted = false;
    };
  }

  process(inputs) {
    for (let input = 0; input < inputs.length; input++) {
      const block = inputs[input][0];
      if (!block) continue;
      let heard = this.heard.get(input);
      if (!heard) {
        heard = new Float32Array(block.length * BLOCKS);
        this.heard.set(input, heard);
      }
      heard.set(block, block.length * this.count);
    }
    this.count += 1;
    if (this.count === BLOCKS) {
      const heard = [...this.heard];
      if (heard.length > 0) {
        this.port.postMessage(
          heard,
          heard.map(([, samples]) => samples.buffer),
        );
      }
      this.heard.clear();
      this.count = 0;
    }
    return this.isWanted;
  }
}

registerProcessor('sibbo-listen', SibboListen);
