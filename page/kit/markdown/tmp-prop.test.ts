/*
 * Grows a random Markdown text piece by piece and gives each longer text to one block reader. Its
 * joined HTML must equal that of a reader created for that text alone, so what it has read before
 * must not show. At the end, a new reader is compared with the parser's own result.
 */
import { readFileSync } from 'node:fs';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { createBlockReader } from '/work/main/page/kit/markdown/block-reader.ts';
import { createMarkdownParser } from '/work/main/page/kit/markdown/parser.ts';
const labels={code:'Code',copy:'Copy',expand:'More'};
const piece = fc.constantFrom('a','b ','word','\n','\n\n','\n\n','\n','- ','* ','1. ','2) ','- -','---','#','# ','## x','> ','    ','  ',' ','\t','```','```js\n','~~~','|','|a|b|\n|-|-|\n','| - |','=','==','===','[a]','[a]: /u','[b][a]','![i][a]','<div>','</div>','<details>\n','</details>','<!--','-->','**','*','_','`','<b>','&amp;','\\','- [ ] ','http://x.y','\r\n','<pre>','</pre>','<script>','</script>');
test('incremental equals whole', () => {
  const parser = createMarkdownParser('conversation', labels);
  fc.assert(fc.property(fc.array(piece,{maxLength:30}), (parts) => {
    const read = createBlockReader(parser);
    let t='';
    for (const p of parts) { t+=p; 
      const inc = read(t).map(b=>b.html).join('');
      const fresh = createBlockReader(parser)(t).map(b=>b.html).join('');
      if (inc!==fresh) throw new Error(JSON.stringify(t)+'\n'+inc+'\n-----\n'+fresh);
    }
    // The loop has already matched the growing reader with a new one for this text, so this check
    // covers both.
    const whole = parser.parse(t) as string;
    const f = createBlockReader(parser)(t).map(b=>b.html).join('');
    if (f!==whole) throw new Error('WHOLE '+JSON.stringify(t)+'\n'+f+'\n-----\n'+whole);
  }), {numRuns: 250000});
}, 300000);
