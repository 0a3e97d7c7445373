// Buttons that keep something in a file, and ask a web server on this computer.

const var notes = FileSystem.getFolder (FileSystem.AppData).getChildFile ("Notes.json");
const var keep = place (Content.addButton ("Keep", 0, 0));
const var ask = place (Content.addButton ("Ask", 0, 0));
reg lastStatus = -1;
reg lastProgress = -1.0;

inline function keepNotes (component, value)
{
    if (value)
        notes.writeObject ({ "kept": true });
    else
        notes.deleteFileOrDirectory();
}

inline function seeAnswer (status, answer)
{
    lastStatus = status;
}

const var seeDownload = function()
{
    lastProgress = this.getProgress();
};

inline function askServer (component, value)
{
    if (value)
    {
        Server.setBaseURL ("http://127.0.0.1:1");
        Server.callWithGET ("notes", {}, seeAnswer);
        Server.downloadFile ("notes", {}, notes.getParentDirectory().getChildFile ("Received.json"), seeDownload);
    }
}

keep.setControlCallback (keepNotes);
ask.setControlCallback (askServer);
