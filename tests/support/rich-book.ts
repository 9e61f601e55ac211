/** A book with everything that has troubled a writer of files. `bitmap` is a picture in a format that e-books don't know. */
export const richBook = (picture: string, bitmap: string) => `
  <p>Vor dem ersten Kapitel\u000b mit \ud800 verbotenen Zeichen &amp; &lt;Klammern&gt;</p>
  <h1>--- Ärger &amp; Öl ---</h1>
  <p data-tk-first-line-mm="5" style="text-align:center;line-height:1.5"><span class="drop-cap">E</span>in <b>fetter <i>und kursiver</i></b>
    <u>Satz</u> mit <a href="https://exämple.org/ä ö/[1]?a=&quot;1&quot;&b=100%#c#d">Link</a>, H<sub>2</sub>O<br>und <span style="font-style:italic;color:#abc;font-size:200px">Stil</span>.</p>
  <p></p><p><br></p><p><br></p>
  <div class="scene-divider">§</div>
  <ol><li>eins<ul><li>innen</li></ul></li><li>zwei<p>noch ein Absatz</p></li></ol><p>dazwischen</p><ol><li>wieder eins</li></ol>
  <blockquote><p>Erster Absatz</p><p>Zweiter Absatz</p><ol start="4"><li>vier</li></ol></blockquote>
  <p><img src="${picture}" alt="Ein &quot;Buch&quot;"></p><p><img src="${bitmap}" alt="Bitmap"></p><img src="${picture}" style="width:50%">
  <hr><div data-manual-page-break="1">Umbruch</div><div data-intentional-blank="1">Leer</div>
  <pre>a\n  b</pre>
  <h2># §</h2><h4>Unterabschnitt</h4><p>Ende &nbsp; gut.</p>
  <h2>Leeres Kapitel</h2>`;
