import com.kq.gravetide.Gravetide;
import com.kq.gravetide.NativeKeyboardDlg;
import com.kq.gravetide.PopupNotificationActivity;
import com.kq.utils.Utils;
import java.util.Arrays;
import java.util.Collections;
import org.vexel.lib.VexelRenderer;
import xy.lynx.korvservice.KorvServiceCpp;

// Phone LIBRARY PROBE FOLDER talk|crash
public class Phone {
    static class Product {
        String sku = "caps", price = "1 $", title, type = "inapp", description = "", currencyCode = "USD";
        double priceValue = 1;
    }

    static class Banner {
        String getTitle() { return "title"; }
        float getRating() { throw new IllegalStateException(); }
    }

    // In Probe.cpp
    static native void startLog(String folder);
    static native void stepMainThread();
    static native void callJava();
    static native void crash();

    public static void main(String[] arguments) throws InterruptedException {
        System.load(arguments[0]);
        System.load(arguments[1]);
        if (arguments[3].equals("crash")) {
            new Gravetide().setUpBreakpad(null);
            new Gravetide().setUpBreakpad(arguments[2]);
            crash();
            return;
        }

        startLog(arguments[2]);
        VexelRenderer.nativeSurfaceCreated();
        Thread activity = new Thread(Phone::callTheGame);
        activity.setUncaughtExceptionHandler((thread, error) -> {
            error.printStackTrace();
            System.exit(1);
        });
        activity.start();
        activity.join();
        stepMainThread();
        callJava();
        VexelRenderer.nativeStartGame();
        VexelRenderer.nativeStopGame();
    }

    static void callTheGame() {
        new Gravetide().nativeCheckLibrary();
        new Gravetide().nativeSetNotificationID(1);
        PopupNotificationActivity.onQuickReply("a", null);
        System.out.println("Java: uid " + Utils.getUID() + ", log '" + Utils.getLog() + "'");

        NativeKeyboardDlg.onKeyboardDidShow();
        NativeKeyboardDlg.onKeyboardResized();
        NativeKeyboardDlg.onTextChanged("a");
        NativeKeyboardDlg.onEditingFinished(null);
        NativeKeyboardDlg.onKeyboardDidHide();
        NativeKeyboardDlg.onKeyboardDialogClosed();

        KorvServiceCpp.onLoadServerDataDidFinished("я😀");
        KorvServiceCpp.onLoadPromoBannersDidFinished(null);
        KorvServiceCpp.onLoadProductsDidFinished(Arrays.asList(new Product(), null, "no product"));
        KorvServiceCpp.onLoadProductsDidFinished(Collections.nCopies(1000, new Product()));
        KorvServiceCpp.onLoadProductsDidFinished(null);
        KorvServiceCpp.onPurchaseComplete("caps", "b", "c");
        KorvServiceCpp.onPurchaseFail("caps", "b");
        KorvServiceCpp.onReceivedNotification(7, "a", "b", false);
        KorvServiceCpp.onClickOnNotification(7, "a", "b", true, "c");
        KorvServiceCpp.onKorvAdvertisingLoaded();
        KorvServiceCpp.onKorvAdvertisingFinished(true);
        KorvServiceCpp.onVitrineLoadComplete(1, true, Collections.nCopies(1000, new Banner()));
        KorvServiceCpp.onVitrineViewComplete(1);
        KorvServiceCpp.onVitrineNoAd(0);
        KorvServiceCpp.onQuilloSupportError("a");
        KorvServiceCpp.onQuilloSupportClose();
        KorvServiceCpp.onQuilloSupportTicketResponse(true);
    }
}
